import { stat } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import type { AgentConfigurationSchema, PiCodingSchema } from '../../contracts/agents/agent-configuration.js';
import type { AgentImportReviewSchema } from '../../contracts/agents/bundles.js';
import { emptyResourceSelection } from '../../contracts/agents/resource-selection.js';
import type { TransferServices } from './agent-transfer.js';
import { platformName } from './bundle-format.js';
import { importPlugins } from './import-plugins.js';
import { importSkills } from './import-skills.js';
import type { OpenedImport } from './open-import.js';

/** What the new agent is to be, and what its user has to look at. Accounts are never part of it. */
export async function importedConfiguration(
  services: TransferServices,
  opened: OpenedImport,
  review: AgentImportReviewSchema,
  folder: string,
): Promise<{ configuration: AgentConfigurationSchema; checks: string[] }> {
  const { bundle } = opened;
  const { config, missingResources = [], codingAssets } = bundle;
  const plugins = await importPlugins(services, opened, review, folder);
  const skills = await importSkills(services, opened, folder);
  const { bash, inputs } = review;
  const coding = review.coding ?? null;
  const writesOntology = config.ontologyAccess === 'read-write';
  const ontologyAccess = review.ontologyAccess ?? (writesOntology ? 'read' : config.ontologyAccess);
  const checks = [
    'Connections were not imported. Ask the Agent to check the listed accounts and guide any required setup.',
    'External binaries, interpreters and dynamic dependencies may require setup; no imported programs were executed.',
    'Confirm model profiles and results; identical files do not guarantee identical behavior.',
    ...platformChecks(bundle.sourcePlatform),
    ...plugins.checks,
    ...skills.checks,
    ...accountChecks(services, opened),
    ...(config.bash && !bash ? ['Bash requirement remains disabled; enable in Agent Settings when needed.'] : []),
    ...(writesOntology && ontologyAccess !== 'read-write'
      ? ['Ontology write access remains disabled; enable in Agent Settings when needed.']
      : []),
    ...(config.coding && !coding
      ? ['Coding project requirement remains unbound; choose a destination project in Agent Settings.']
      : []),
    ...missingResources,
    ...(coding ? [`Confirm coding project and its own .pi configuration: ${coding.projectDirectory}`] : []),
    ...(await Promise.all(inputs.map(inputCheck))),
  ];
  const selection = config.resourceSelection ?? emptyResourceSelection();
  return {
    configuration: {
      ...config,
      enabledConnectors: [],
      connections: [],
      resourceSelection: { ...selection, ...skills.selected, plugins: plugins.selected, connections: [] },
      bash,
      inputs,
      ontologyAccess,
      coding: coding && withCopies(coding, codingAssets, folder),
    },
    checks,
  };
}

const platformChecks = (source: string): string[] =>
  source === platformName
    ? []
    : [`Platform differs: ${source} → ${platformName}. Confirm native executables and modules.`];

const accountChecks = ({ connections: local }: TransferServices, { connections }: OpenedImport): string[] =>
  connections.map(({ label, connectorId, account }) => {
    const hasAccounts = local.list().some((candidate) => candidate.connectorId === connectorId);
    const remedy = hasAccounts
      ? 'Destination accounts exist; ask the Agent to verify the account, assignment, login and permissions.'
      : 'No destination account found; ask the Agent to guide the necessary setup.';
    const used = account === undefined ? '' : `, account ${account}`;
    return `Connection requirement: ${label} (${connectorId})${used}. ${remedy} No connection settings or assignments were imported.`;
  });

/** Sources that came along are loaded from their copies. */
function withCopies(
  coding: PiCodingSchema,
  assets: OpenedImport['bundle']['codingAssets'],
  folder: string,
): PiCodingSchema {
  const copied = (kind: (typeof assets)[number]['kind']) =>
    coding[kind].map((source) => {
      const asset = assets.find((candidate) => candidate.kind === kind && candidate.source === source);
      return asset ? join(folder, asset.root) : source;
    });
  return {
    ...coding,
    packages: copied('packages'),
    skills: copied('skills'),
    extensions: copied('extensions'),
  };
}

async function inputCheck(path: string): Promise<string> {
  if (!isAbsolute(path)) return `Relative input was not copied with working data; confirm: ${path}`;
  const exists = await stat(path).then(
    () => true,
    () => false,
  );
  return exists ? `Input exists; confirm correct data/site: ${path}` : `Input requires remapping: ${path}`;
}
