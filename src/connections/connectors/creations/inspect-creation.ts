import type { ConnectorSchema } from '../../../contracts/connections/connector.js';
import type { CreationSchema, CreationViewSchema } from '../../../contracts/connections/creations.js';
import type { ConnectorDraftSchema } from '../../../contracts/connections/drafts.js';
import type { ConnectionSetupViewSchema } from '../../../contracts/connections/setups.js';
import { findDraft } from '../drafts.js';
import { matchesSource } from './custom-source.js';
import { type FixedFlowServices, fixedPhase, fixedSnapshot } from './fixed-flow.js';
import { isProvenBy } from './revised-creation.js';

type Gaps = CreationViewSchema['gaps'];
type Progress = Omit<CreationViewSchema, 'creation'>;

export interface InspectionServices extends FixedFlowServices {
  readonly setups: { inspect(id: string): Promise<ConnectionSetupViewSchema> };
}

/** How far a request has come, worked out from what there is now: nobody can say that it is done. */
export async function inspectCreation(
  services: InspectionServices,
  creation: CreationSchema,
): Promise<CreationViewSchema> {
  return { creation, ...(await progressOf(services, creation)) };
}

async function progressOf(services: InspectionServices, creation: CreationSchema): Promise<Progress> {
  const { state, flow, needs, connectorId } = creation;
  if (state !== 'active') return at(state, 'Resume this request to continue.');
  if (flow === 'fixed') return fixedPhase(fixedSnapshot(services, creation));
  if (needs.service === undefined || needs.requirements.length === 0) {
    return at(
      'clarify',
      'Clarify the service and required operations. Save answers on this request; task targets can be supplied later.',
    );
  }
  if (connectorId === null) {
    return at(
      'discover',
      'Discover reusable connectors and drafts; select an implementation or create the missing capabilities without reducing the request.',
    );
  }
  return missing(services, creation, connectorId) ?? proofOf(services, creation);
}

const at = (phase: Progress['phase'], nextAction: string, gaps: Gaps = []): Progress => ({ phase, gaps, nextAction });

/** What the chosen connector lacks, if anything. */
function missing(
  { connectionStore: store }: InspectionServices,
  creation: CreationSchema,
  connectorId: string,
): Progress | undefined {
  const { custom } = creation;
  const connector = store.connector(connectorId);
  const found = findDraft(store.state.drafts, connectorId);
  const draft = found?.archived ? undefined : found;
  if (custom && !draft) {
    return at('capability-gap', 'Use a custom CLI/API implementation matching the saved source.', [
      { requirementId: 'source', reason: 'This setup needs a custom CLI/API implementation, not a system connection.' },
    ]);
  }
  if (custom && draft && !matchesSource(draft, custom)) {
    const reason = 'The proposed transport, service location or authentication does not match your setup settings.';
    return at(
      'capability-gap',
      'Revise the proposed operations to match the saved CLI/API source and authentication choice.',
      [{ requirementId: 'source', reason }],
    );
  }
  const gaps = gapsOf(creation, connector, draft);
  if (draft && !connector) {
    return at(
      'review',
      'Review and activate the definition. Activation does not prove capability coverage or grant account access.',
      gaps,
    );
  }
  if (connector && gaps.length === 0) return undefined;
  return at(
    'capability-gap',
    'Create or refine the implementation for the unmet requirements; preserve requested access and target timing.',
    gaps,
  );
}

function gapsOf(
  { needs, mappings }: CreationSchema,
  connector: ConnectorSchema | undefined,
  draft: ConnectorDraftSchema | undefined,
): Gaps {
  const { requirements, targetMode } = needs;
  const isMet = ({ id, access }: (typeof requirements)[number]) => {
    const mapped = mappings.find(({ requirementId }) => requirementId === id)?.capabilityId;
    return connector?.capabilities.some((capability) => capability.id === mapped && capability.access === access);
  };
  const unmet = requirements.filter((requirement) => !isMet(requirement));
  const isFixed = draft?.definition.transport === 'gh-rest' && draft.definition.repository !== undefined;
  const fixed = isFixed && targetMode === 'task' ? requirements.filter(isMet) : [];
  return [
    ...unmet.map(({ id, access }) => ({
      requirementId: id,
      reason: `No active ${access} capability mapped to this requirement.`,
    })),
    ...fixed.map(({ id }) => ({
      requirementId: id,
      reason: 'This definition fixes a target; the request requires task-time targets.',
    })),
  ];
}

/** What still has to be shown with the connector and an account of it. */
async function proofOf({ setups }: InspectionServices, creation: CreationSchema): Promise<Progress> {
  if (creation.connectionId === null) {
    return at('connect', 'Connect the selected account and review its application access.');
  }
  if (creation.setupId === null) {
    return at(
      'verify',
      "Start the seven-stage setup with this request's intent and mapped capabilities, then link its ID here.",
    );
  }
  const { setup, status, stages, currentStage, activity } = await setups.inspect(creation.setupId);
  if (!isProvenBy(creation, setup)) {
    return at('verify', 'The linked setup no longer covers this request. Start a matching setup.');
  }
  if (status === 'complete' && !setup.skippedResult && stages.every(({ state }) => state === 'complete')) {
    return at('complete', 'All linked setup gates have current evidence and a verified result.');
  }
  const label = stages.find(({ number }) => number === currentStage)?.label ?? '';
  return at('verify', `Continue setup: ${label}. ${activity ?? ''}`);
}
