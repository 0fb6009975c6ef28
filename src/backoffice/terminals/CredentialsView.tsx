import { Check, Copy, Download, Send } from 'lucide-react'
import { useEffect, useState } from 'react'
import { copyText } from '@/shared/files'
import { Button, buttonVariants } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { DialogBody, DialogFooter } from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import type { IssuedCredentials } from './terminals'
import type { CredentialsMail } from './useCredentialsMail'

interface CredentialsViewProps {
  credentials: IssuedCredentials
  mail: CredentialsMail
  onSaved: () => void
}

export function CredentialsView({ credentials, mail, onSaved }: CredentialsViewProps) {
  const { terminal_code: code, username, password, qrImage } = credentials
  return (
    <>
      <DialogBody className="grid gap-4">
        <Alert variant="warning">
          Important: These credentials will only be shown once. Make sure to save them securely!
        </Alert>
        <div className="grid gap-4 sm:grid-cols-[1fr_auto]">
          <div className="grid content-start gap-3">
            <CopyField label="Terminal Code" text={code} />
            <CopyField label="Username" text={username} />
            <CopyField label="Password" text={password} />
          </div>
          <figure className="grid content-start justify-items-center gap-2">
            <figcaption className="font-medium text-control">QR Code (Contains Credentials)</figcaption>
            <img src={qrImage} alt="Terminal Credentials QR Code" className="size-44 rounded-md border" />
            <a
              href={qrImage}
              download={`terminal-${code}-credentials.png`}
              className={buttonVariants({ variant: 'outline', size: 'sm' })}
            >
              <Download /> Download QR Code
            </a>
          </figure>
        </div>
        <EmailCredentials mail={mail} />
      </DialogBody>
      <DialogFooter>
        <Button onClick={onSaved}>I've Saved the Credentials</Button>
      </DialogFooter>
    </>
  )
}

const COPIED_MS = 2_000

function CopyField({ label, text }: { label: string; text: string }) {
  const [copied, setCopied] = useState(false)
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(false), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copied])

  async function copy() {
    if (!(await copyText(text))) return notify.error('Failed to copy to clipboard')
    setCopied(true)
    notify.success(`${label} copied to clipboard`)
  }

  return (
    <Field label={label}>
      {(aria) => (
        <div className="flex gap-1">
          <Input
            {...aria}
            readOnly
            value={text}
            className="font-mono"
            onFocus={(event) => event.target.select()}
          />
          <Button variant="ghost" size="icon" aria-label={`Copy ${label}`} onClick={copy}>
            {copied ? <Check className="text-success" /> : <Copy />}
          </Button>
        </div>
      )}
    </Field>
  )
}

function EmailCredentials({ mail }: { mail: CredentialsMail }) {
  const { address, setAddress, send, isSending, isSent } = mail
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault()
        if (address && !isSending && !isSent) send()
      }}
    >
      <Field
        label="Email Credentials"
        hint={
          isSent ? (
            <span className="text-success">✓ Credentials sent to {address}</span>
          ) : (
            'Send login details to a team member or store manager'
          )
        }
      >
        {(aria) => (
          <div className="flex gap-1">
            <Input
              {...aria}
              type="email"
              placeholder="Enter email address"
              value={address}
              onValueChange={setAddress}
              disabled={isSending || isSent}
            />
            <Button
              type="submit"
              variant="outline"
              aria-label="Send"
              disabled={!address || isSending || isSent}
            >
              {isSent ? <Check className="text-success" /> : <Send />}
              {isSending ? 'Sending…' : ''}
            </Button>
          </div>
        )}
      </Field>
    </form>
  )
}
