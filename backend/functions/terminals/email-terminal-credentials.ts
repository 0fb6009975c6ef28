import { z } from 'zod'
import { passwordMatches } from '../../auth/passwords'
import { Refusal, serverFunction } from '../runtime/define'
import { administeredTerminal } from './credentials'

export default serverFunction({
  access: 'signed-in',
  // The terminal's own row says what it is called and where it stands, whatever else the page sends.
  input: z.object({
    email: z.email('Please enter a valid e-mail address'),
    username: z.string().min(1).max(200),
    password: z.string().min(1).max(200),
    terminalCode: z.string().nullish(),
    branchName: z.string().nullish(),
  }),
  async run(call) {
    const { email, username, password } = call.input
    const terminal = await administeredTerminal(call, 'username', username)
    // Nothing but a terminal's own password leaves here: else anybody's words could be sent in our name.
    if (!(await passwordMatches(password, terminal.password_hash))) {
      throw new Refusal('This password is no longer valid. Reset it and send the new one.')
    }
    await call.sendEmail({
      to: email,
      companyId: terminal.company_id,
      template: 'terminal_credentials',
      subject: `Sign-in details of terminal ${terminal.terminal_code}`,
      text: [
        `Terminal ${terminal.terminal_code} at ${terminal.branch} signs in with:`,
        `Terminal username: ${username}\nTerminal password: ${password}`,
        'Enter them once on the device that will be this terminal. Whoever has them can open the till: delete this message when it is done.',
      ].join('\n\n'),
    })
    return { success: true }
  },
})
