import { tabPath } from '@/frame/tabs/officePage'

interface AdminTool {
  title: string
  description: string
  path: string
}

const tool = (title: string, description: string, key: string): AdminTool => ({
  title,
  description,
  path: tabPath(key),
})

/** What an operator works with, in the groups in which he looks for it. */
export const ADMIN_TOOLS: readonly { group: string; tools: readonly AdminTool[] }[] = [
  {
    group: 'People',
    tools: [
      tool('Users', 'Manage platform users and roles', 'users'),
      tool('User Directory', 'Cross-tenant user search', 'user-directory'),
      tool('Approvals', 'Pending approvals queue', 'approvals'),
      tool('Agents', 'Support agents management', 'agents'),
    ],
  },
  {
    group: 'Infrastructure',
    tools: [
      tool('Terminals', 'POS terminals overview', 'terminals'),
      tool('Terminal Monitor', 'Health, printers and network of each till', 'terminal-monitor'),
      tool('Credential Vault', 'Encrypted secrets store', 'vault'),
      tool('Backup & Restore', 'System backups', 'backups'),
      { title: 'Releases', description: 'Deployment history', path: '/releases' },
    ],
  },
  {
    group: 'Observability',
    tools: [
      tool('Event Stream', 'Live domain events', 'events'),
      tool('Security Watchdog', 'Threat & anomaly detection', 'security'),
      tool('Error Logs', 'Application errors', 'errors'),
      tool('Performance Monitor', 'Latency & throughput', 'performance'),
      tool('Email Audit Gaps', 'Missing email log entries', 'email-audit-gaps'),
      tool('Onboarding Audit', 'Client onboarding completion', 'onboarding-audit'),
    ],
  },
  {
    group: 'Tooling',
    tools: [
      tool('AI Tester', 'AI assistant test harness', 'tester'),
      tool('Demo System', 'Demo data manager', 'demo-system'),
      tool('Demo Seed Audit', 'Seeded data history', 'demo-seed-audit'),
      tool('Robot Tests', 'Automated test results', 'robot'),
      tool('Academy Admin', 'Manage learning content', 'academy-admin'),
    ],
  },
]
