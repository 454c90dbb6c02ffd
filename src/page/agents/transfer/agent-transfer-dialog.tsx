import { FolderOpen } from 'lucide-react';
import { useId, useState } from 'react';
import { ask, type Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Dialog, DialogFooter } from '../../shared/kit/dialog.js';
import { Field, TextField } from '../../shared/kit/field.js';
import { Form } from '../../shared/kit/form.js';
import type { Data } from '../../shared/operations.js';
import { useAct } from '../../shared/use-act.js';
import { useWorkspace } from '../../shared/workspace.js';
import { ImportReview } from './import-review.js';
import { type Review, reviewOf, sentReview } from './review.js';

interface Props {
  api: Bridge;
  /** Whom to export. If undefined, an agent is imported. */
  agentId: string | undefined;
  onClose: () => void;
}

const texts = {
  export: {
    title: 'Export Agent',
    description:
      'Copy Agent settings, skills and tools, plus a list of used connections and accounts. Connection settings and credentials are excluded.',
  },
  import: {
    title: 'Import Agent',
    description:
      'Choose a bundle you trust. Plugins contain executable code. Import copies resources and lists items for you to confirm; it does not run installation scripts.',
  },
} as const;

/** Whether a path is absolute, on any system. */
const isAbsolute = /^(\/|\\\\|[A-Za-z]:[/\\])/;

/** Takes an agent into a file, or out of it. In English, whatever the language of the page. */
export function AgentTransferDialog({ api, agentId, onClose }: Props) {
  const form = useId();
  const { directory } = useWorkspace();
  const [key] = useState(() => crypto.randomUUID()); // a repeated import makes no second agent
  const [path, setPath] = useState('');
  const [review, setReview] = useState<Review>();
  const [result, setResult] = useState<Data<'agents.import'>>();
  const { busy, error, act } = useAct();
  const mode = agentId ? 'export' : 'import';
  const file = { path: path.trim() };

  const choosePath = (chosen: string) => {
    setPath(chosen);
    setReview(undefined);
  };
  const chooseFile = () =>
    act('choosing', async () => {
      const chosen = await api.chooseAgentBundle(mode);
      if (chosen) choosePath(chosen);
    });
  const apply = (reviewed: Review) =>
    ask(api, 'agents.import', { ...file, review: sentReview(reviewed) }, key).catch((refusal: Error) => {
      if (refusal.message.includes('The file may have changed.')) setReview(undefined); // it would be refused for ever
      throw refusal;
    });
  const goOn = () =>
    act(
      'working',
      async () => {
        if (agentId) setResult(await ask(api, 'agents.export', { ...file, agentId }));
        else if (review) setResult(await apply(review));
        else return setReview(reviewOf(await ask(api, 'agents.import.preview', file)));
        void directory.refresh();
      },
      'Transfer failed',
    );

  return (
    <Dialog
      {...texts[mode]}
      busy={busy}
      onClose={onClose}
      footer={
        <DialogFooter error={error}>
          <Button look="line" size="md" busy={busy} onClick={onClose}>
            Close
          </Button>
          {!result && (
            <Button look="solid" size="md" type="submit" form={form} busy={busy} disabled={!file.path}>
              {busy === 'working' ? 'Working…' : agentId ? 'Export' : review ? 'Apply import' : 'Review import'}
            </Button>
          )}
        </DialogFooter>
      }
    >
      {result ? (
        <Result {...result} />
      ) : (
        <Form
          id={form}
          check={() => ({ path: !isAbsolute.test(file.path) && 'Use an absolute file path.' })}
          onSubmit={goOn}
        >
          <fieldset disabled={busy !== undefined} className="grid gap-4">
            <Field name="path" label="Bundle file">
              <div className="flex flex-wrap gap-2">
                <TextField
                  placeholder="Absolute path to agent.kestrov"
                  spellCheck={false}
                  autoComplete="off"
                  className="min-w-48 flex-1"
                  value={path}
                  onChange={({ target }) => choosePath(target.value)}
                />
                <Button icon={FolderOpen} look="line" size="md" onClick={chooseFile}>
                  Choose file
                </Button>
              </div>
            </Field>
            {review && <ImportReview review={review} onChange={setReview} />}
          </fieldset>
        </Form>
      )}
    </Dialog>
  );
}

/** What came of it, and what the user should still look at. */
const Result = ({ message, checks, notesPath }: Data<'agents.import'>) => (
  <div role="status" className="grid gap-3">
    <p className="font-medium text-pretty">{message}</p>
    <ul className="grid list-disc gap-1 pl-5 text-pretty wrap-anywhere text-ink-2">
      {checks.map((check) => (
        <li key={check}>{check}</li>
      ))}
    </ul>
    <p className="wrap-anywhere text-ink-2">Full explanation: {notesPath}</p>
  </div>
);
