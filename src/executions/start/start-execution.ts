import { whileMarked } from '../../agents/marks.js';
import type { ExecutionOutcomeSchema } from '../../contracts/executions/execution-outcome.js';
import { Refusal } from '../../contracts/operation.js';
import { sessionCompatibilityKey } from '../../formats/session-key.js';
import { cutText } from '../../kernel/text.js';
import { captureConsent, gatherWarnings, selectAccounts } from './accounts.js';
import { agentContextOf, type Gathered } from './agent-context.js';
import type { AgentDemand, Demand } from './demand.js';
import { findOntologyContext, traceSources } from './ontology-context.js';
import {
  chooseProfile,
  chooseTask,
  leaveOutUnreadableInputs,
  readAgent,
  readResources,
  refuseAccountsWhileCoding,
  refuseDuringDeletion,
} from './prerequisites.js';
import { Steps } from './steps.js';
import { shownUpload } from './task.js';
import { Uploads } from './uploads.js';

/** The order decides which refusal a caller gets: one that has several reasons is told the first. */
const steps = Steps.from<Demand>()
  .check(refuseDuringDeletion)
  .learn(readAgent)
  .learn(readResources)
  .learn(leaveOutUnreadableInputs)
  .check(refuseAccountsWhileCoding)
  .learn(chooseTask)
  .learn(chooseProfile)
  .learn(captureConsent)
  .learn(selectAccounts)
  .learn(gatherWarnings)
  .change(chooseConversation, ({ conversation }) => conversation.undo())
  .change(noteUploads, ({ uploads }) => uploads.undo())
  .learn(gatherMaterial)
  .learn(storeUploads)
  .learn(traceSources)
  .learn(findOntologyContext)
  .learn(nameTarget)
  .learn(begin);

/** Gathers all that an agent needs for its work and has the runtime begin it. The work goes on after the answer. */
export async function startExecution(demand: Demand): Promise<ExecutionOutcomeSchema> {
  const { marks } = demand.services;
  const { id } = demand.request.target;
  if (marks.starting.has(id) || marks.organizing.has(id)) throw new Refusal('EXECUTION_BUSY');
  return whileMarked(marks.starting, id, async () => (await steps.run(demand)).outcome);
}

async function chooseConversation({ services, agent, request }: AgentDemand) {
  const { intent, activationScope = 'manual', expectedSessionId: expected, expectedSessionRevision } = request;
  const continued =
    intent === 'conversation'
      ? { scope: 'chat', expected, expectedRevision: expectedSessionRevision }
      : { scope: activationScope, fresh: agent.new };
  const compatibilityKey = sessionCompatibilityKey(agent);
  return { conversation: await services.sessions.begin(agent.id, { ...continued, compatibilityKey }) };
}

/** A step of its own, so that its undo also covers files of which only some could be stored. */
async function noteUploads({ agent }: AgentDemand) {
  return { uploads: await Uploads.of(agent.directory) };
}

async function gatherMaterial({ services, agent, resources }: AgentDemand & Pick<Gathered, 'resources'>) {
  const { resourceSelection: selection } = agent;
  const installed = selection?.plugins.length ? await services.plugins.inventory() : [];
  const chosen = installed.filter(({ id, enabled }) => enabled && selection?.plugins.includes(id));
  return {
    memory: await services.memory.snapshot(agent.id),
    resourceDirectory: await services.resources.materializeVersion({ agent, resources }),
    sharedPiPackages: chosen.map(({ path }) => path),
    skills: (selection && (await services.skillCredentials?.contextOf(selection))) ?? {},
  };
}

async function storeUploads({ agent, request, uploads }: AgentDemand & { readonly uploads: Uploads }) {
  await uploads.store(request.files ?? []);
  return { uploadedFiles: (await uploads.names()).map((name) => shownUpload(agent, name)) };
}

/** Whatever the caller calls the agent, its name and kind are its own. */
function nameTarget({ services, agent: { id, name } }: AgentDemand) {
  const kind = id === 'dar-idovad' ? 'ask' : id === 'create-agent' ? 'create' : 'agent';
  const shown = kind === 'ask' ? `Ask ${services.store.get().brandName}` : name;
  return { target: { id, name: cutText(shown, { units: 80 }), kind } as const };
}

type Ready = Gathered &
  ReturnType<typeof nameTarget> &
  Awaited<ReturnType<typeof chooseProfile>> & { readonly task: string };

function begin(ready: Ready): { outcome: ExecutionOutcomeSchema } {
  const { services, request, target, task, profile } = ready;
  const { intent, expectedSessionId, images, files } = request;
  const context = agentContextOf(ready);
  const outcome = services.runtime.start({
    target,
    prompt: task,
    profile,
    context,
    intent,
    expectedSessionId,
    images,
    files,
  });
  return { outcome };
}
