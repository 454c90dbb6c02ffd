import { useState } from 'react';
import type { SettingsSchema } from '../../contracts/settings/settings.js';
import { Checkbox } from '../shared/kit/checkbox.js';
import { Field, TextField } from '../shared/kit/field.js';
import { t } from '../shared/language/translate.js';
import { FieldFault } from '../shared/settings/field-fault.js';
import type { SettingChange } from '../shared/settings/save-changes.js';
import { SettingDraft } from '../shared/settings/setting-draft.js';
import { useDraft } from '../shared/settings/use-draft.js';
import { useFact } from '../shared/workspace.js';

const MAX_FOLDER_CHARS = 1_024;

/** The name of the workspace and where it lies. */
export function WorkspaceSettings({ settings }: { settings: SettingsSchema }) {
  const [name, setName] = useDraft(settings.workspaceName, 'general.name');
  const [workspace, setWorkspace] = useDraft(settings.workspaceDirectory ?? '', 'general.workspace');
  const [output, setOutput] = useDraft(settings.outputDirectory ?? '', 'general.output');
  const [begins, setBegins] = useState(false);
  const saved = settings.workspaceDirectory;
  // The host names the folder when nobody can work in it.
  const isAway = useFact(({ directoryError }) => !!saved && directoryError.includes(saved)) && workspace === saved;

  return (
    <div className="grid gap-4">
      <SettingDraft
        value={[name, workspace, output, begins]}
        request={() => workspaceChange(settings, { name, workspace, output, begins: isAway && begins })}
      />
      <p className="text-ink-2">{t('Settings are saved on this computer.')}</p>
      <Field name="workspaceName" label={t('Workspace name')} hint={t('Shown in the application header.')}>
        <TextField required maxLength={80} value={name} onChange={({ target }) => setName(target.value)} />
      </Field>
      <Field
        name="workspaceDirectory"
        label={t('Workspace folder')}
        hint={t(
          'Enter an absolute folder path. Leave blank to use the application data folder. Changing workspace starts a fresh agent session on the next turn; existing files stay where they are.',
        )}
      >
        <TextField
          maxLength={MAX_FOLDER_CHARS}
          spellCheck={false}
          placeholder={t('Default application data folder')}
          value={workspace}
          onChange={({ target }) => setWorkspace(target.value)}
        />
      </Field>
      {isAway && (
        <Checkbox
          checked={begins}
          onChange={setBegins}
          hint={t('Nobody can work there at the moment. If its disk is away, connect that instead.')}
        >
          {t('Begin a new workspace in this folder')}
        </Checkbox>
      )}
      <Field
        name="outputDirectory"
        label={t('Output folder')}
        hint={t(
          'Shared by all agents. Leave blank to use output/ inside the workspace, or enter an absolute path to a folder inside it. Tool paths are relative to this output folder. Changes apply to the next execution; existing files stay where they are.',
        )}
      >
        <TextField
          maxLength={MAX_FOLDER_CHARS}
          spellCheck={false}
          placeholder={workspace ? `${workspace.replace(/[/\\]$/, '')}/output` : t('output/ inside the workspace')}
          value={output}
          onChange={({ target }) => setOutput(target.value)}
        />
      </Field>
    </div>
  );
}

interface Edited {
  name: string;
  workspace: string;
  output: string;
  /** The folder that is set becomes a workspace. */
  begins: boolean;
}

/** Only what was edited is sent: naming a folder is refused while work runs in it, even when it stays the same. */
function workspaceChange(settings: SettingsSchema, edited: Edited): SettingChange | undefined {
  if (!edited.name.trim()) throw new FieldFault('workspaceName', t('Workspace name is required.'));
  const input = {
    ...(edited.name !== settings.workspaceName && { workspaceName: edited.name }),
    ...((edited.begins || edited.workspace !== (settings.workspaceDirectory ?? '')) && {
      workspaceDirectory: edited.workspace.trim() || null,
    }),
    ...(edited.output !== (settings.outputDirectory ?? '') && { outputDirectory: edited.output.trim() || null }),
  };
  return Object.keys(input).length ? { operation: 'settings.update', input } : undefined;
}
