import { phrase } from '../shared/language/translate.js';
import { part } from '../shared/parts.js';
import { lazily, type Screen } from '../shared/screen.js';

export const agents: Screen = {
  tab: {
    id: 'agents',
    label: phrase('Agents'),
    Panel: lazily(async () => (await import('./agents-tab.js')).AgentsTab),
  },
  dialogs: {
    improve: {
      title: phrase('Improve'),
      Dialog: lazily(async () => (await import('./improvement/improve-agent-dialog.js')).ImproveAgentDialog),
    },
    agentSettings: {
      title: phrase('Agent settings'),
      Dialog: lazily(async () => (await import('./settings/agent-settings.js')).AgentSettings),
    },
    analysis: {
      title: phrase('Execution analysis'),
      Dialog: lazily(async () => (await import('./analysis/execution-analysis.js')).ExecutionAnalysis),
    },
  },
  parts: {
    ResourceIssues: part(async () => (await import('./issues/resource-issue-entry.js')).ResourceIssueEntry),
  },
};
