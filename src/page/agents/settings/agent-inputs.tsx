/*
 * Holds the list of paths as unsaved edits on top of the agent's saved inputs, and shows it with
 * ways to pick, type or remove entries. Both pickers and the typed field end in the same add step,
 * which cleans the texts and keeps the list within its limit. SettingDraft gets the edited list
 * and a request that yields a change only while that list differs from the saved one. Nothing is
 * sent from here.
 */
import { Folder, X } from 'lucide-react';
import { useState } from 'react';
import type { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Field, TextField } from '../../shared/kit/field.js';
import { Form } from '../../shared/kit/form.js';
import { IconButton } from '../../shared/kit/icon-button.js';
import { Notice } from '../../shared/kit/notice.js';
import { oneStop } from '../../shared/kit/one-stop.js';
import { PickPaths } from '../../shared/kit/path-field.js';
import { t } from '../../shared/language/translate.js';
import { Card } from '../../shared/settings/card.js';
import { SettingDraft } from '../../shared/settings/setting-draft.js';
import { agentChange } from './agent-change.js';
import { useEdits, withItem } from './use-edits.js';

const MAX_PATHS = 30;

interface Props {
  api: Bridge;
  agent: AgentRecordSchema;
}

/** What an agent may read outside its own folder. */
export function AgentInputs({ api, agent }: Props) {
  const [paths, edit] = useEdits(agent.inputs);
  const [typed, setTyped] = useState('');
  // Remembered rather than worked out from the list, because a list of exactly 30 is no fault. The
  // notice is about paths that were turned away by the last attempt.
  const [isOver, setOver] = useState(false);
  const isFull = paths.length >= MAX_PATHS;

  /** As many as there is room for. */
  const add = (texts: readonly string[]) => {
    // Trimming comes before the comparison, so " /data/a " counts as the "/data/a" already listed.
    // Blank texts fall out, and the Set drops doubles within one pick, so none of these use up
    // room or raise the notice.
    const fresh = new Set(texts.map((text) => text.trim()).filter((path) => path && !paths.includes(path)));
    // With 28 paths listed and three fresh ones there is room for 2: the first two are added, the
    // third is left out and the notice appears.
    const room = MAX_PATHS - paths.length;
    // Set on each attempt, so one that fits also clears the notice left by an earlier one.
    setOver(fresh.size > room);
    // Each edit is a function of the list it is handed, not of the paths from this render, so
    // several in a row build on one another.
    for (const path of [...fresh].slice(0, room)) edit((list) => withItem(list, path, true));
  };
  const addTyped = () => {
    add([typed]);
    // The field is emptied whatever became of the text, also when it was listed already.
    setTyped('');
  };

  return (
    <Card
      title={t('Folder and file access')}
      description={t(
        'Allow this Agent to read specific folders or files. Contents are not preloaded; the Agent only reads them when your instructions require it.',
      )}
    >
      <SettingDraft
        value={paths}
        request={() =>
          paths.join('\n') === agent.inputs.join('\n') ? undefined : agentChange(agent, { inputs: paths })
        }
      />
      <div className="flex items-start gap-2 rounded-md bg-fill p-3">
        <Folder aria-hidden className="mt-0.5 size-4 shrink-0 text-ink-3" strokeWidth={1.75} />
        <div>
          <p>
            <code className="font-mono">output/</code> {t('Default (all output folders)')}
          </p>
          <p className="text-xs text-pretty text-ink-3">
            {t('Read-only. Connected content still requires current app access.')}
          </p>
        </div>
      </div>
      {paths.length > 0 ? (
        <ul ref={oneStop} aria-label={t('Allowed input paths')} className="divide-y divide-line border-y border-line">
          {paths.map((path, index) => (
            <li key={path} data-row={index} className="flex min-h-9 items-center gap-2">
              <code className="min-w-0 flex-1 font-mono text-xs wrap-anywhere">{path}</code>
              <IconButton
                icon={X}
                label={t('Remove {v0}', { v0: path })}
                onClick={() => {
                  // A removal makes room, so the notice about too many paths no longer applies.
                  setOver(false);
                  edit((list) => withItem(list, path, false));
                }}
              />
            </li>
          ))}
        </ul>
      ) : (
        <p className="text-ink-2">{t('No external folders or files allowed.')}</p>
      )}
      <div className="flex flex-wrap gap-2">
        <PickPaths api={api} mode="directory" lost={t('Could not open folder picker.')} disabled={isFull} onPick={add}>
          {t('Add folder…')}
        </PickPaths>
        <PickPaths api={api} mode="file" lost={t('Could not open file picker.')} disabled={isFull} onPick={add}>
          {t('Add file…')}
        </PickPaths>
      </div>
      <Form onSubmit={addTyped}>
        <Field label={t('Folder or file path')}>
          <div className="flex gap-2">
            <TextField
              spellCheck={false}
              autoComplete="off"
              placeholder={t('/path/to/folder or file')}
              disabled={isFull}
              value={typed}
              onChange={({ target }) => setTyped(target.value)}
            />
            <Button type="submit" look="line" size="md" busy={isFull || !typed.trim()}>
              {t('Add path')}
            </Button>
          </div>
        </Field>
      </Form>
      {isOver && <Notice tone="bad">{t('An Agent can have at most {max} input paths.', { max: MAX_PATHS })}</Notice>}
    </Card>
  );
}
