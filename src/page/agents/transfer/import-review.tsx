import { Checkbox } from '../../shared/kit/checkbox.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Field, TextArea, TextField } from '../../shared/kit/field.js';
import { TextView } from '../../shared/kit/text-view.js';
import type { Review } from './review.js';

interface Props {
  review: Review;
  onChange: (review: Review) => void;
}

/** Takes the focus from the button, which applies the import from now on. */
const beginReading = (review: HTMLElement | null) => review?.focus();

/** What the file brings, and what of it the user wants. */
export function ImportReview({ review, onChange }: Props) {
  const { bundle, plugins, bash, writesOntology, coding, inputs } = review;
  const change = (part: Partial<Review>) => onChange({ ...review, ...part });
  const tick = (root: string, isTicked: boolean) =>
    change({ plugins: isTicked ? [...plugins, root] : plugins.filter((other) => other !== root) });
  return (
    <section
      ref={beginReading}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
      tabIndex={0}
      aria-label="Import review"
      className="grid max-h-[50dvh] gap-4 overflow-y-auto rounded-lg border border-line p-4"
    >
      <p className="text-pretty">
        <b className="font-semibold">{bundle.name}</b> — review resources. Connections are listed as requirements only;
        ask the imported Agent to check accounts and guide necessary setup.
      </p>
      <Connections connections={bundle.connections} />
      {bundle.plugins.map(({ root, label, enabled, resolution }) => (
        <Checkbox
          key={root}
          checked={plugins.includes(root)}
          disabled={!enabled}
          hint={resolution}
          onChange={(isTicked) => tick(root, isTicked)}
        >
          {label}
          {!enabled && ' (source disabled; remains disabled)'}
        </Checkbox>
      ))}
      {bundle.skills.map(({ version, source, enabled }) => (
        <p key={`${source} ${version}`} className="wrap-anywhere text-ink-2">
          Library skill {version.slice(0, 12)} · {enabled ? 'enabled' : 'disabled'} · {source}
        </p>
      ))}
      <Checkbox checked={bash} onChange={(isTicked) => change({ bash: isTicked })}>
        Enable Bash for this Agent{bundle.bash && ' (requested by source)'}
      </Checkbox>
      {bundle.ontologyAccess === 'read-write' && (
        <Checkbox checked={writesOntology} onChange={(isTicked) => change({ writesOntology: isTicked })}>
          Let this Agent change the workspace ontology (requested by source)
        </Checkbox>
      )}
      {bundle.coding && (
        <Field
          label="Destination coding project (blank keeps coding disabled)"
          hint={`Source: ${bundle.coding.projectDirectory}. Native coding tools and project configuration will be trusted. Source packages are retained as requirements; select them in Agent Settings.`}
        >
          <TextField
            aria-label="Destination coding project"
            spellCheck={false}
            value={coding}
            onChange={({ target }) => change({ coding: target.value })}
          />
        </Field>
      )}
      <Field label="Destination input paths, one per line" hint={`Source paths: ${bundle.inputs.join(', ') || 'none'}`}>
        <TextArea
          aria-label="Destination input paths"
          rows={3}
          spellCheck={false}
          value={inputs}
          onChange={({ target }) => change({ inputs: target.value })}
        />
      </Field>
      <Disclosure title="Bundle explanation and dependency notes">
        <TextView label="Bundle explanation and dependency notes">{bundle.notes}</TextView>
      </Disclosure>
      <p className="text-xs text-pretty text-ink-3">
        Library skills retain their selected content version. Existing global disabled states remain unchanged. Model
        profiles use this application's settings. No trial or schedule will run.
      </p>
    </section>
  );
}

const Connections = ({ connections }: Pick<Review['bundle'], 'connections'>) =>
  connections.map(({ id, label, connectorId, capabilities, account, candidates }) => (
    <div key={id} className="wrap-anywhere">
      <p>
        {label} ({connectorId}) — {capabilities.join(', ')}
      </p>
      {account && <p className="text-xs text-ink-3">Account: {account}</p>}
      <p className="text-xs text-pretty text-ink-3">
        {candidates.length > 0
          ? 'Destination accounts exist; the Agent should verify the correct account, login and permissions.'
          : 'Setup needed: no account for this service was found.'}{' '}
        No connection will be created or assigned by import.
      </p>
    </div>
  ));
