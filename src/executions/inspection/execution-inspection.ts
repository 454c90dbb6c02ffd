import { join } from 'node:path';
import type { ExecutionInspectSchema, ExecutionSectionSchema } from '../../contracts/executions/inspection.js';
import { type AgentFolder, EXECUTIONS } from '../../formats/execution-files.js';
import { textIdentity } from '../../kernel/pages.js';
import { fileStamp } from '../../kernel/regular-file.js';
import type { ExecutionRecords } from '../records/execution-records.js';
import { type AgentFolders, accessOwner, ownerOf } from '../records/record-file.js';
import { AnalysisAudits } from './analysis-audits.js';
import { type InspectedSection, InspectedSections } from './inspected-sections.js';
import { inspectionPage } from './inspection-page.js';
import { sectionContent } from './section-content.js';

/** The files from which each section is made. */
const sources: Readonly<Record<ExecutionInspectSchema['section'], readonly string[]>> = {
  record: ['record.json'],
  snapshot: ['record.json', 'snapshot.json'],
  pricing: ['record.json', 'pricing-history.json'],
  diagnostics: ['record.json'],
  trace: ['record.json'],
  conversation: ['record.json', 'snapshot.json'],
};

/** Shows what executions have left behind, in pages that belong together even while it grows. */
export class ExecutionInspection {
  /** Who has read what. */
  readonly audits: AnalysisAudits;
  readonly #sections = new InspectedSections();

  constructor(
    private readonly agents: AgentFolders,
    private readonly records: Pick<ExecutionRecords, 'find' | 'isLive' | 'secretsOf'>,
  ) {
    this.audits = new AnalysisAudits(agents, records);
  }

  async inspect(request: ExecutionInspectSchema): Promise<ExecutionSectionSchema> {
    const key = [request.executionId, request.section, request.eventIndex].join(':');
    const section = (await this.#kept(key, request)) ?? (await this.#assemble(key, request));
    return inspectionPage(section, request);
  }

  async #kept(key: string, request: ExecutionInspectSchema): Promise<InspectedSection | undefined> {
    const kept = this.#sections.get(key);
    if (!kept) return undefined;
    const isLive = this.records.isLive(request.executionId);
    if (kept.isLive === isLive && kept.stamp === (await this.#inspectionStamp(kept.agent, request))) return kept;
    this.#sections.forget(key, kept);
    return undefined;
  }

  /** Kept for the next page unless its files have changed meanwhile. */
  async #assemble(key: string, request: ExecutionInspectSchema): Promise<InspectedSection> {
    const { executionId } = request;
    const agent = ownerOf(await this.records.find(executionId));
    const before = await this.#inspectionStamp(agent, request);
    const record = await this.records.find(executionId);
    const content = await accessOwner(this.agents, agent, () => sectionContent(agent, record, request));
    const stamp = await this.#inspectionStamp(agent, request);
    const section = { content, ...textIdentity(content), agent, stamp, isLive: this.records.isLive(executionId) };
    if (before === stamp) this.#sections.keep(key, section);
    return section;
  }

  #inspectionStamp(agent: AgentFolder, { executionId, section }: ExecutionInspectSchema): Promise<string> {
    const folder = join(agent.directory, EXECUTIONS, executionId);
    return accessOwner(this.agents, agent, async () =>
      JSON.stringify(await Promise.all(sources[section].map((name) => fileStamp(join(folder, name))))),
    );
  }
}
