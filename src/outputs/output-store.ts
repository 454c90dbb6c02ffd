import { join } from 'node:path';
import { type ConnectionBindingsSchema, mergeConnectionSources } from '../contracts/connections/connection-bindings.js';
import { Refusal } from '../contracts/operation.js';
import type { OutputGroupsSchema, OutputListSchema } from '../contracts/outputs/output-listing.js';
import type { OutputPreviewSchema, OutputReadSchema } from '../contracts/outputs/output-reading.js';
import type { OutputCleanSchema, OutputDeleteSchema } from '../contracts/outputs/output-removal.js';
import { isOfficePath, type OutputWriteResultSchema } from '../contracts/outputs/output-result.js';
import type { OutputPublishSchema, OutputWriteSchema } from '../contracts/outputs/output-write.js';
import { outputRoot } from '../kernel/output-root.js';
import { Recent } from '../kernel/recent.js';
import { SerialQueue } from '../kernel/serial-queue.js';
import { copyOut } from './copy-out.js';
import { generateOfficeDocument } from './documents/office-documents.js';
import { convertedReport, generatedDocument } from './generated-content.js';
import { OutputFolder } from './output-folder.js';
import { Previews } from './previews.js';
import { connectionSources, outputFoldersOf, pathsOfAccounts, publishedFiles } from './provenance.js';
import { Readings } from './readings.js';
import { explainUnexpected } from './refusals.js';
import { archiveFiles } from './removal/archive.js';
import { Cleaning } from './removal/cleaning.js';
import { archiveRemovedAgents, type RemovedAgents } from './removal/removed-agents.js';
import { readReportSource } from './report-source.js';
import { withinReply } from './within-reply.js';
import { type GeneratedContent, type WriteOptions, withFinalPath, writeOutput } from './write.js';

/** Where outputs are: in the folder that was chosen, or in "output" of the workspace. */
export interface OutputPlace {
  /** The data directory without it. */
  readonly workspace?: string | undefined;
  readonly configured?: string | null | undefined;
}

type Listener = (output: OutputWriteResultSchema) => void;

/**
 * The shared output folder: what agents and the user publish, who made it, and every earlier version. Changes take turns;
 * readings run side by side between them.
 */
export class OutputStore {
  readonly #queue = new SerialQueue();
  readonly #folders = new Recent<string, OutputFolder>(4);
  readonly #readings = new Readings();
  readonly #previews = new Previews();
  readonly #cleaning = new Cleaning();
  readonly #listeners = new Set<Listener>();

  constructor(
    private readonly dataDirectory: string,
    private readonly generateDocument = generateOfficeDocument,
    /** Asked at each write whether the layout is to be judged. */
    private readonly isDiagnosed = () => true,
  ) {}

  /** Tells of every new version, whoever published it, until the returned function is called. */
  subscribe(listener: Listener): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  publish(place: OutputPlace, request: OutputPublishSchema, options: WriteOptions): Promise<OutputWriteResultSchema> {
    if (!('artifact' in request)) return this.write(place, request, options);
    const { artifact, ...target } = request;
    return this.#write(place, target, options, generatedDocument(artifact, this.generateDocument));
  }

  /** For texts of the application's own too, which may be longer than those in a request. */
  async write(place: OutputPlace, request: OutputWriteSchema, options: WriteOptions): Promise<OutputWriteResultSchema> {
    if (isOfficePath(request.path)) {
      const detail = 'Office files require artifact input; text is not a valid Office document.';
      throw new Refusal('INVALID_REQUEST', detail);
    }
    return this.#write(place, request, options);
  }

  publishReport(place: OutputPlace, path: string, bytes: Uint8Array, options: WriteOptions) {
    return this.#write(place, { path }, options, convertedReport(bytes));
  }

  async #write(
    place: OutputPlace,
    request: Pick<OutputWriteSchema, 'path'> & Partial<OutputWriteSchema>,
    options: WriteOptions,
    generated?: GeneratedContent,
  ): Promise<OutputWriteResultSchema> {
    const isDiagnosed = this.isDiagnosed();
    return this.#change({ ...place, create: true }, async (folder) => {
      const final = await withFinalPath(folder, { mode: 'override', content: '', ...request });
      const { result, isNew } = await writeOutput(folder, final, options, { generated, isDiagnosed });
      const told = withinReply(result);
      if (isNew) this.#tell(told);
      return told;
    });
  }

  /** The absolute path at which a request would write. */
  fileOf(place: OutputPlace, request: OutputWriteSchema): Promise<string> {
    return this.#look(place, async (folder) => join(folder.root, (await withFinalPath(folder, request)).path));
  }

  #tell(output: OutputWriteResultSchema): void {
    for (const listener of this.#listeners) {
      try {
        listener(output);
      } catch {
        // the file is published, whatever a listener makes of it
      }
    }
  }

  /** `existing` are the agents that may be named. */
  groups(place: OutputPlace, input: OutputGroupsSchema, existing?: ReadonlySet<string>) {
    return this.#look(place, (folder) => this.#readings.groups(folder, input, existing));
  }

  list(place: OutputPlace, input: OutputListSchema) {
    return this.#look(place, (folder) => this.#readings.list(folder, input));
  }

  read(place: OutputPlace, input: OutputReadSchema) {
    return this.#look(place, (folder) => this.#readings.read(folder, input));
  }

  preview(place: OutputPlace, input: OutputPreviewSchema) {
    return this.#look(place, (folder) => this.#previews.preview(folder, input));
  }

  stat(place: OutputPlace, path: string) {
    return this.#look(place, (folder) => folder.stat(path));
  }

  /** A whole file, to be converted into a report. With a hash, only while the file is as it was seen. */
  reportSource(place: OutputPlace, path: string, expectedSha256?: string) {
    return this.#look(place, (folder) => readReportSource(folder, path, expectedSha256));
  }

  /** Gives the place of the copy. */
  saveAs(place: OutputPlace, path: string, destination: string): Promise<string> {
    return this.#look(place, (folder) => copyOut(folder, path, destination));
  }

  /** `show` gets the absolute path of the file. */
  reveal(place: OutputPlace, path: string, show: (file: string) => void | Promise<void>): Promise<void> {
    return this.#look(place, async (folder) => show((await folder.file(path)).absolute));
  }

  /** The accounts whose data went into a file or a folder; without a path, into anything ever published. */
  connectionSources(place: OutputPlace, path = ''): Promise<ConnectionBindingsSchema> {
    return this.#look(place, (folder) => connectionSources(folder, [path]));
  }

  pathsOfAccounts(place: OutputPlace, paths: readonly string[]): Promise<string[]> {
    return this.#look(place, (folder) => pathsOfAccounts(folder, paths));
  }

  /** The accounts whose data went into any files of a workspace, by their absolute paths. */
  async connectionSourcesForFiles(files: readonly string[], workspace: string): Promise<ConnectionBindingsSchema> {
    return mergeConnectionSources([], await this.#lookForFiles(files, workspace, connectionSources));
  }

  /** Who published those of the files that are outputs, and whose data went into them. */
  publishedFiles(files: readonly string[], workspace: string): Promise<readonly OutputWriteResultSchema[]> {
    return this.#lookForFiles(files, workspace, publishedFiles);
  }

  /** Nothing for what was not published. */
  async published(place: OutputPlace, path: string): Promise<readonly OutputWriteResultSchema[]> {
    return this.#look(place, (folder) => publishedFiles(folder, [path]));
  }

  async #lookForFiles<Found>(
    files: readonly string[],
    workspace: string,
    look: (folder: OutputFolder, paths: readonly string[]) => Promise<readonly Found[]>,
  ): Promise<Found[]> {
    const folders = await outputFoldersOf(files, workspace);
    const found = Array.from(folders, ([configured, paths]) =>
      this.#look({ workspace, configured }, (folder) => look(folder, paths)),
    );
    return (await Promise.all(found)).flat();
  }

  clean(place: OutputPlace, input: OutputCleanSchema) {
    return input.confirm
      ? this.#change(place, (folder) => this.#cleaning.confirm(folder, input))
      : this.#look(place, (folder) => this.#cleaning.prepare(folder, input));
  }

  /** Gives the place in the archive. */
  delete(place: OutputPlace, { path, expectedSha256 }: OutputDeleteSchema): Promise<string> {
    return this.#change(place, async (folder) => {
      if ((await folder.stat(path)).sha256 !== expectedSha256) {
        throw new Refusal('OUTPUT_MATCH_CONFLICT', 'File changed. Refresh its preview before deleting.');
      }
      return `${await archiveFiles(folder, [path], 'deleted')}/${path}`;
    });
  }

  archiveRemoved(place: OutputPlace, agents: RemovedAgents) {
    return this.#change(place, (folder) => archiveRemovedAgents(folder, agents));
  }

  /** Resolves when everything asked for so far has ended. */
  settled(): Promise<void> {
    return this.#queue.settled();
  }

  #look<Result>(place: OutputPlace, work: (folder: OutputFolder) => Promise<Result>): Promise<Result> {
    const task = async () => {
      const folder = await this.#open(place);
      // A disk that is full or read-only can be read all the same.
      await folder
        .recover()
        .catch((error) => console.error(`A change in ${folder.root} was cut short and is still open:`, error));
      return work(folder);
    };
    return this.#queue.share(task).catch(explainUnexpected);
  }

  #change<Result>(
    place: OutputPlace & { readonly create?: boolean },
    work: (folder: OutputFolder) => Promise<Result>,
  ): Promise<Result> {
    const task = async () => {
      const folder = await this.#open(place, place.create);
      await folder.recover();
      try {
        return await work(folder);
      } catch (error) {
        folder.recoverAgain();
        throw error;
      }
    };
    return this.#queue.run(task).catch(explainUnexpected);
  }

  async #open({ workspace = this.dataDirectory, configured }: OutputPlace, create = false): Promise<OutputFolder> {
    const root = await outputRoot({ dataDirectory: this.dataDirectory, workspace, configured }, create);
    const folder = this.#folders.get(root) ?? new OutputFolder(root, () => this.#forgetReadings());
    this.#folders.set(root, folder);
    return folder;
  }

  /** What was found before may lead to files that have moved. */
  #forgetReadings(): void {
    this.#readings.forget();
    this.#previews.forget();
  }
}
