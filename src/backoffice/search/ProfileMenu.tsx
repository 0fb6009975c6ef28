import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { Camera, Fingerprint, ScanFace, Settings, UserRound } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { Link } from 'react-router'
import { useAuth } from '@/core/session/AuthProvider'
import { failureText } from '@/shared/failures/failures'
import { Avatar } from '@/ui/Avatar'
import { cn } from '@/ui/cn'
import { Menu, MenuContent, MenuItem, MenuSeparator, MenuTrigger } from '@/ui/Menu'
import { notify } from '@/ui/toast'
import { useCanOpen } from '../navigation/useNavigation'
import { hasSettingsSection } from '../settings/settingsSections'
import { tabPath } from '../tabs/officePage'
import { PROFILE_UPDATED, profileInitials, readProfile, uploadProfilePhoto } from './profile'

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
  .map((links) => links.filter(({ to }) => hasSettingsSection(to)))
  .filter((links) => links.length > 0)

export function ProfileMenu() {
  const { user } = useAuth()
  const hasSettings = useCanOpen()(SETTINGS)
  const { data: profile, isPending } = useProfile(user?.id)
  const fileChooser = useRef<HTMLInputElement>(null)
  const upload = useMutation({
    mutationFn: (file: File) => uploadProfilePhoto(user!.id, file),
    onSuccess() {
      notify.success('Profile photo updated')
      window.dispatchEvent(new Event(PROFILE_UPDATED))
    },
    onError: (error) => notify.error(failureText(error, 'Upload failed')),
  })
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
          aria-busy={upload.isPending}
        >
          <Avatar
            {...photo}
            className={cn('size-7 bg-foreground/7 text-foreground', upload.isPending && 'animate-pulse')}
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
          <MenuItem disabled={upload.isPending} onSelect={() => fileChooser.current?.click()}>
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
      <input
        ref={fileChooser}
        type="file"
        accept="image/*"
        aria-label="Profile photo"
        hidden
        onChange={({ target }) => {
          const file = target.files?.[0]
          if (file && user) upload.mutate(file)
          // The same file can be chosen again.
          target.value = ''
        }}
      />
    </>
  )
}

function useProfile(userId?: string) {
  const queryClient = useQueryClient()
  useEffect(() => {
    const reload = () => void queryClient.invalidateQueries({ queryKey: ['own-profile'] })
    window.addEventListener(PROFILE_UPDATED, reload)
    return () => window.removeEventListener(PROFILE_UPDATED, reload)
  }, [queryClient])
  return useQuery({
    queryKey: ['own-profile', userId],
    queryFn: () => readProfile(userId!),
    enabled: Boolean(userId),
  })
}
