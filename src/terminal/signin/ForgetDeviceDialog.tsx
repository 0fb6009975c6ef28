/*
 * Asks once more before the stored sign-in of this terminal is given up. It removes nothing
 * itself: confirming calls onForget, and the parent does the rest.
 */
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'

export default function ForgetDeviceDialog({
  onForget,
  onClose,
}: {
  /**
   * Called only by the confirming button.
   */
  onForget: () => void
  /**
   * Called when the dialog wants to close; the parent must then unmount it, as open is fixed.
   */
  onClose: () => void
}) {
  return (
    <AlertDialog open onOpenChange={onClose}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>Forget this terminal?</AlertDialogTitle>
          <AlertDialogDescription>
            The stored terminal username and password will be removed from this device. You'll need to enter
            them again to re-register.
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel>Cancel</AlertDialogCancel>
          <AlertDialogAction onClick={onForget}>Forget Device</AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
