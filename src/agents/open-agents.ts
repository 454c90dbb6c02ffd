import { join } from 'node:path';
import type { Connections } from '../connections/service.js';
import { type Ground, type Opened, quiet } from '../kernel/roster.js';
import { gatedKivo, type Kivo } from '../models/service.js';
import type { SettingsStore } from '../settings/service.js';
import type { Skills } from '../skills/service.js';
import { AgentConfigurations } from './agent-configurations.js';
import { type AgentIcons, createAgentIcons } from './agent-icons.js';
import { predefinedResources } from './built-in-texts.js';
import { AgentTransfer } from './bundles/agent-transfer.js';
import { AgentCapabilities } from './capabilities/agent-capabilities.js';
import { AgentGuidance } from './guidance/agent-guidance.js';
import { Marks } from './marks.js';
import { AgentMemory } from './memory/agent-memory.js';
import { AgentResources } from './resources/agent-resources.js';
import { AgentSessions } from './sessions/agent-sessions.js';
import type { StoredExecutions } from './sessions/turns.js';
import { AgentStore } from './store/agent-store.js';
import { ResourceUploads } from './uploads/resource-uploads.js';

/** What the agents of the workspace are made of. */
export interface Staff {
  /** The agents, and the only way to their files. */
  readonly agents: AgentStore;
  readonly configurations: AgentConfigurations;
  /** The agents' instructions, skills and scripts. */
  readonly resources: AgentResources;
  /** Files on their way that are too large for one request. */
  readonly uploads: ResourceUploads;
  /** Writes agents into files, and makes agents of such files. */
  readonly transfer: AgentTransfer;
  readonly icons: AgentIcons;
  readonly memory: AgentMemory;
  /** The prompt examples that agents offer, and their use. */
  readonly guidance: AgentGuidance;
  /** What each agent says that it can do. */
  readonly capabilities: AgentCapabilities;
}

export interface StaffGround {
  readonly store: SettingsStore;
  readonly connections: Connections;
  readonly skills: Skills;
  readonly kivo: Kivo;
  /** Hears of every agent that got an icon. */
  readonly changed: (agentId: string) => void;
}

/** Fails when the agents of the workspace cannot be made ready. */
export async function openAgents(
  { directory, roster }: Ground,
  { store, connections, skills, kivo, changed }: StaffGround,
): Promise<Opened<Staff>> {
  roster.add('workspace folder', store.hold, { close: (hold) => hold.close(), holdsWorkspace: null, isAtWork: null });
  const agents = roster.add('agents', new AgentStore(() => store.workspace()), {
    close: (agents) => agents.settled(),
    holdsWorkspace: null,
    isAtWork: null,
  });
  await store.hold.open(directory, (folder) => agents.bootstrap(folder));

  const { library, plugins } = skills;
  const chooserFor = (feature: 'avatars' | 'promptCategories') => gatedKivo(kivo, () => store.get().kivo[feature]);
  const icons = createAgentIcons(chooserFor('avatars'), agents, changed);
  const transfer = new AgentTransfer({ agents, connections, skills }, join(directory, 'agent-transfers'));
  return {
    agents,
    configurations: quiet(new AgentConfigurations({ agents, connections, library, plugins, icons })),
    resources: quiet(new AgentResources(agents, { library, productSkills: predefinedResources })),
    uploads: quiet(new ResourceUploads(agents)),
    icons: quiet(icons),
    memory: quiet(new AgentMemory(agents)),
    guidance: quiet(new AgentGuidance(agents, chooserFor('promptCategories'))),
    capabilities: quiet(new AgentCapabilities(agents, connections)),
    transfer: roster.add('agent transfers', transfer, {
      close: (transfer) => transfer.settled(),
      holdsWorkspace: (transfer) => transfer.isBusy(),
      isAtWork: null,
    }),
  };
}

/** What has to do with agents at work. */
export interface Conversing {
  /** What is under way and keeps other work out. */
  readonly marks: Marks;
  /** The agents' conversations. */
  readonly sessions: AgentSessions;
}

export interface ConversationGround {
  readonly agents: AgentStore;
  readonly records: StoredExecutions;
  readonly runtime: { isBusy(agentId: string): boolean };
}

export function openConversations(
  { roster }: Ground,
  { agents, records, runtime }: ConversationGround,
): Opened<Conversing> {
  const marks = roster.add('marks', new Marks((agentId) => runtime.isBusy(agentId)), {
    close: null,
    holdsWorkspace: (marks) => marks.any(),
    isAtWork: (marks) => marks.any('improving'),
  });
  return { marks, sessions: quiet(new AgentSessions(agents, records, marks)) };
}
