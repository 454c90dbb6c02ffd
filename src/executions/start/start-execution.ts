import type { BegunSession, ResourceSnapshot, SessionRequest } from '../../agents/service.js';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { targetKindOf } from '../../contracts/agents/assistant.js';
import { selectedConnectorIds } from '../../contracts/connections/account-selection.js';
import { mergeConnectionSources } from '../../contracts/connections/connection-bindings.js';
import type { ExecutionOutcomeSchema } from '../../contracts/executions/execution-outcome.js';
import { Refusal } from '../../contracts/operation.js';
import { sessionCompatibilityKey } from '../../formats/session-key.js';
import { cutText } from '../../kernel/text.js';
import { captureConsent, gatherWarnings, mayHearOfAccounts, selectAccounts } from './accounts.js';
import type { AgentDemand, Demand } from './demand.js';
import { findOntologyContext } from './ontology-context.js';
import {
  chooseProfile,
  chooseTask,
  leaveOutUnreadableInputs,
  readAgent,
  refuseAccountsWhileCoding,
} from './prerequisites.js';
import { shownUpload } from './task.js';
import { Uploads } from './uploads.js';
import { offeredLinesIn, usersWordsOf } from './users-words.js';

/** Takes back one change. */
type Undo = () => Promise<unknown>;

/** Gathers all that an agent needs for its work and has the runtime begin it. The work goes on after the answer. */
export async function startExecution(demand: Demand): Promise<ExecutionOutcomeSchema> {
  const { marks, runtime } = demand.services;
  const { id } = demand.request.target;
  return marks.during('run', id, async () => {
    runtime.expect(id); // its process starts while the work is still being prepared
    const undos: Undo[] = [];
    try {
      return await prepareAndBegin(demand, undos);
    } catch (error) {
      for (const undo of undos.reverse()) {
        await undo().catch((failure) => console.error('A change could not be undone:', failure)); // `error` is the one to tell
      }
      throw error;
    }
  });
}

/** Whoever has several reasons to be refused is told the first, so the order matters. Every change leaves its undo. */
async function prepareAndBegin(demand: Demand, undos: Undo[]): Promise<ExecutionOutcomeSchema> {
  const { services, request, call } = demand;
  const read = await readAgent(demand);
  const { agent } = read;
  const asked: AgentDemand = { ...demand, agent };
  const { inputs, inputWarnings } = await leaveOutUnreadableInputs(agent);
  refuseAccountsWhileCoding(asked);
  const task = chooseTask(asked);
  const profile = await chooseProfile(asked);
  const consent = await captureConsent(asked, profile);
  const accounts = selectAccounts(asked, consent);
  const { resourceWarnings, connectionWarnings } = await gatherWarnings(asked, consent, accounts);

  const handed = mergeConnectionSources(call.agent?.connectionSources ?? [], call.handoffSources);
  const given = mergeConnectionSources(handed, await sourcesQuotedIn(asked, task));
  let hearing: Promise<boolean> | undefined; // seldom needed, and it can take a sign-in at the provider
  const mayHear = () => {
    hearing ??= mayHearOfAccounts(asked, profile, consent);
    return hearing;
  };
  if (given.length > 0 && !(await mayHear())) throw new Refusal('AGENT_PROTECTED', REQUEST_STAYS);
  const { snapshot, own, warnings } = await withoutUnsafeTexts(asked, read, mayHear);
  const conversation = await chooseConversation(asked, undos, mayHear);
  const uploads = await Uploads.of(agent.directory);
  undos.push(() => uploads.undo()); // before the first file, since only some of them may get stored

  let hasHeardOfAccounts = conversation.hasHeardOfAccounts || own.length > 0 || (call.hasHeardOfAccounts ?? false);
  const memory = await services.memory.snapshot(agent.id, async () => {
    hasHeardOfAccounts ||= await mayHear(); // asked for notes of account data alone
    return mayHear();
  });
  const resourceDirectory = await services.resources.materializeVersion(snapshot);
  const { resourceSelection: selection } = agent;
  const installed = selection?.plugins.length ? await services.plugins.inventory() : [];
  const chosen = installed.filter(({ id, enabled }) => enabled && selection?.plugins.includes(id));
  const skills = selection ? await services.skillCredentials.contextOf(selection) : {};

  await uploads.store(request.files ?? []);
  const uploadedFiles = (await uploads.names()).map((name) => shownUpload(agent, name));
  const sources = [own, given].reduce(mergeConnectionSources, conversation.connectionSources);
  const ontology = await findOntologyContext(asked, task, { sources, mayHear });

  const isFromUser = !call.agent && handed.length === 0 && !call.hasHeardOfAccounts;
  const { brandName } = services.store.get();
  const isUsersMessage = call.userStarted && !call.agent && request.intent === 'conversation';
  const usersWords = usersWordsOf(call.usersWords ?? (isFromUser ? task : ''), agent, services.connections);
  const context: AgentContext = {
    capabilityHarness: true,
    memory,
    actsForUser: call.actsForUser && !call.agent,
    usersWords,
    begunIn: call.begunIn,
    plannedWords: call.plannedWords,
    offeredLines: await offeredLinesIn(usersWords, agent, services.guidance),
    hasUsersTexts: own.length === 0,
    memoryWritesAllowed: isUsersMessage && (request.prompt ?? '').trim() !== '',
    brandName,
    id: agent.id,
    ownership: agent.ownership,
    cwd: agent.directory,
    selectedSessionId: conversation.sessionId,
    sessionCompatibilityKey: conversation.compatibilityKey,
    sessionFile: conversation.sessionFile,
    improvementManagement: false,
    resourceDirectory,
    revision: agent.revision,
    new: agent.new,
    bash: agent.bash,
    enabledConnectors: selectedConnectorIds(agent, services.connections.list()),
    connectionWarnings,
    resourceWarnings: [...warnings, ...resourceWarnings],
    coding: agent.coding ?? null,
    codemode: agent.codemode,
    ontologyAccess: agent.ontologyAccess,
    ...ontology.context,
    sharedPiPackages: chosen.map(({ path }) => path),
    resourceSelection: selection,
    inputs,
    inputWarnings,
    ...(uploadedFiles.length > 0 && { uploadedFiles }),
    ...(request.files?.length && { attachedFiles: request.files.map(({ name }) => shownUpload(agent, name)) }),
    selectedConnectionIds: accounts.selectedIds,
    explicitConnectionIds: request.connectionIds ?? [],
    connections: accounts.bindings,
    connectionConsent: consent,
    connectionSources: ontology.sources,
    hasHeardOfAccounts,
    outputRules: request.intent === 'activation' ? agent.outputRules : '',
    resources: Object.fromEntries(snapshot.resources),
    ...skills,
  };
  const { intent, expectedSessionId, images, files } = request;
  const { id } = services.runtime.start({
    target: targetOf(agent, brandName),
    prompt: task,
    profile,
    context,
    intent,
    expectedSessionId,
    images,
    files,
  });
  return services.runtime.kept(id);
}

/** What was said of accounts stays away from models that may not hear of them. A run begins another conversation then. */
async function chooseConversation(
  { services, agent, request }: AgentDemand,
  undos: Undo[],
  mayHear: () => Promise<boolean>,
): Promise<BegunSession> {
  const { intent, activationScope = 'manual', expectedSessionId: expected, expectedSessionRevision } = request;
  const compatibilityKey = sessionCompatibilityKey(agent);
  const begin = async (continued: Omit<SessionRequest, 'compatibilityKey'>) => {
    const conversation = await services.sessions.begin(agent.id, { ...continued, compatibilityKey });
    undos.push(() => conversation.undo());
    return conversation;
  };
  const isChat = intent === 'conversation';
  const conversation = await begin(
    isChat
      ? { scope: 'chat', expected, expectedRevision: expectedSessionRevision }
      : { scope: activationScope, fresh: agent.new },
  );
  if (conversation.connectionSources.length === 0 || (await mayHear())) return conversation;
  if (isChat) throw new Refusal('AGENT_PROTECTED', CONVERSATION_STAYS);
  return begin({ scope: activationScope, fresh: true });
}

/**
 * The agent as its model may know it. What it goes by can hold account data when agents have written it that knew of some; a
 * system agent then works as it comes with the application.
 */
async function withoutUnsafeTexts(
  { services, agent }: AgentDemand,
  snapshot: ResourceSnapshot,
  mayHear: () => Promise<boolean>,
) {
  const { connectionSources: own = [], ownership, harnessResources } = agent;
  const { warnings } = snapshot;
  if (own.length === 0 || (await mayHear())) return { snapshot, own, warnings };
  if (ownership === 'user') throw new Refusal('AGENT_PROTECTED', AGENT_STAYS);
  const shipped = await services.resources.snapshot(agent.id, { isShipped: true });
  return { snapshot: shipped, own: [], warnings: harnessResources ? [...warnings, IMPROVEMENTS_STAY] : warnings };
}

/** The accounts whose data can be in texts of agents that the task names or quotes: the window prepares such messages. */
async function sourcesQuotedIn({ services, agent }: AgentDemand, task: string) {
  const quoted = services.connections.guidedTasks(agent.id).filter((text) => task.includes(text));
  const named = task.match(/[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/gi) ?? [];
  const traced = await services.traces.among(new Set([...quoted, ...named]));
  return [...traced.values()].reduce(mergeConnectionSources, []);
}

const AGENT_STAYS =
  'What this Agent goes by holds data of connected accounts, which goes only to a model behind HTTPS. Choose another model profile for this Agent.';
const IMPROVEMENTS_STAY =
  'The improvements of this Agent were left out: they hold data of connected accounts, which goes only to a model behind HTTPS. Choose another model profile to use them.';
const CONVERSATION_STAYS =
  'This conversation holds data of connected accounts, which goes only to a model behind HTTPS. Choose another model profile for this Agent, or start a new chat.';
const REQUEST_STAYS =
  'This request holds data of connected accounts, which goes only to a model behind HTTPS. Choose another model profile for the Agent that is to go on.';

/** Whatever the caller calls the agent, its name and kind are its own. */
function targetOf({ id, name }: AgentDemand['agent'], brandName: string) {
  const kind = targetKindOf(id);
  const shown = kind === 'ask' ? `Ask ${brandName}` : name;
  return { id, name: cutText(shown, { units: 80 }), kind } as const;
}
