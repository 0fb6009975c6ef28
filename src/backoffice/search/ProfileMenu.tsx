import { Camera, Fingerprint, ScanFace, Settings, UserRound } from 'lucide-react'
import { Link } from 'react-router'
import { useAuth } from '@/core/session/AuthProvider'
import { useCanOpen } from '@/frame/navigation/useNavigation'
import { tabPath } from '@/frame/tabs/officePage'
import { cn } from '@/ui/cn'
import { Avatar } from '@/ui/figures/Avatar'
import { Menu, MenuContent, MenuItem, MenuSeparator, MenuTrigger } from '@/ui/layers/Menu'
import { profileInitials } from './profile'
import { useOwnProfile } from './useOwnProfile'
import { usePhotoUpload } from './usePhotoUpload'

const SETTINGS = tabPath('settings')

const SETTINGS_LINKS = [
  [
    { label: 'Face ID enrolment', icon: ScanFace, to: `${SETTINGS}&sub=biometric&action=face-enroll` },
    { label: 'Biometric sign-in', icon: Fingerprint, to: `${SETTINGS}&sub=biometric` },
  ],
  [
    { label: 'Account settings', icon: Settings, to: SETTINGS },
    { label: 'My profile', icon: UserRound, to: `${SETTINGS}&sub=profile` },
  ],
]

export function ProfileMenu() {
  const { user } = useAuth()
  const hasSettings = useCanOpen()(SETTINGS)
  const { data: profile, isPending } = useOwnProfile(user?.id)
  const { isUploading, choose, chooser } = usePhotoUpload(user?.id)
  const name = profile?.full_name || 'Account'
  const photo = {
    name,
    src: profile?.avatar_url,
    // Not the address's first, and the name's a moment later.
    initials: isPending ? '' : profileInitials(profile?.full_name, user?.email),
  }

  return (
    <>
      <Menu>
        <MenuTrigger
          aria-label={`Account of ${name}`}
          className="focus-ring touch-area shrink-0 rounded-full"
          aria-busy={isUploading}
        >
          <Avatar
            {...photo}
            className={cn('size-7 bg-foreground/7 text-foreground', isUploading && 'animate-pulse')}
          />
        </MenuTrigger>
        <MenuContent align="end" className="w-64">
          <div className="flex items-center gap-3 p-2">
            <Avatar {...photo} className="size-10" />
            <div className="min-w-0">
              <p className="truncate font-medium">{profile?.full_name || 'My Account'}</p>
              <p className="truncate text-muted-foreground text-xs">{user?.email}</p>
            </div>
          </div>
          <MenuSeparator />
          <MenuItem disabled={isUploading} onSelect={choose}>
            <Camera /> Change profile photo
          </MenuItem>
          {hasSettings &&
            SETTINGS_LINKS.map((links, group) => (
              <div key={links[0]!.label}>
                {group > 0 && <MenuSeparator />}
                {links.map(({ label, icon: Icon, to }) => (
                  <MenuItem key={label} asChild>
                    <Link to={to}>
                      <Icon /> {label}
                    </Link>
                  </MenuItem>
                ))}
              </div>
            ))}
        </MenuContent>
      </Menu>
      {chooser}
    </>
  )
}
