import { canEditAgentField } from '../../../../contracts/agents/editable-fields.js';
import { builtInTool } from '../../../../contracts/agents/tools.js';
import { Checkbox } from '../../../shared/kit/checkbox.js';
import { Notice } from '../../../shared/kit/notice.js';
import { t } from '../../../shared/language/translate.js';
import { Card } from '../../../shared/settings/card.js';
import { edits } from './agent-resources.js';
import { Note } from './note.js';
import type { ResourceChoices } from './use-resource-choices.js';

/** The tools of an agent: built in, and in packages. */
export function ToolChoices({ choices }: { choices: ResourceChoices }) {
  const { agent, resources, edit, catalog } = choices;
  if (!catalog) return null;
  const { tools } = resources.selection;
  return (
    <Card title={t('Tools')}>
      <div className="grid gap-2">
        {canEditAgentField(agent, 'bash') && !agent.coding && (
          <Checkbox checked={resources.bash} onChange={(bash) => edit(edits.bash(bash))}>
            {t('Enable Bash')}
          </Checkbox>
        )}
        <Note>{t('Bash allows command-line execution. Selecting a skill does not grant this permission.')}</Note>
        <Checkbox checked={resources.codemode} onChange={(codemode) => edit(edits.codemode(codemode))}>
          {t('Combine tool calls (Codemode)')}
        </Checkbox>
        <Note>
          {t('Combines tool calls and processes results. Existing tool, account and Bash permissions still apply.')}
        </Note>
      </div>
      <div className="grid grid-cols-[repeat(auto-fill,minmax(220px,1fr))] gap-x-4 gap-y-2">
        {catalog.tools
          .filter((name) => name !== 'codemode')
          .map((name) => (
            <Checkbox
              key={name}
              checked={tools.includes(name)}
              onChange={(isWanted) => edit(edits.tool(name, isWanted))}
            >
              <span className="min-w-0 wrap-anywhere">
                {t(builtInTool.get(name)?.title ?? name)}
                <span aria-hidden className="block font-mono text-xs text-ink-3">
                  {name}
                </span>
              </span>
            </Checkbox>
          ))}
      </div>
      {catalog.unavailable?.plugins && <Notice tone="bad">{catalog.unavailable.plugins}</Notice>}
      <Packages choices={choices} plugins={catalog.plugins} />
      <Note>{t('To add or manage resources, save or cancel settings, then open Resources → Tools.')}</Note>
    </Card>
  );
}

interface PackagesProps {
  choices: ResourceChoices;
  plugins: NonNullable<ResourceChoices['catalog']>['plugins'];
}

/** What is selected and gone can only be given up. */
function Packages({ choices: { resources, edit }, plugins }: PackagesProps) {
  const selected = resources.selection.plugins;
  const gone = selected.filter((id) => !plugins.some((plugin) => plugin.id === id));
  return (
    <div className="grid gap-2">
      <Note>
        {t('Pi package tools and extensions are enabled together. Disabled global packages remain unavailable.')}
      </Note>
      {plugins.map(({ id, source, status, enabled }) => (
        <Checkbox
          key={id}
          checked={selected.includes(id)}
          disabled={status !== 'installed' && !selected.includes(id)}
          onChange={(isWanted) => edit(edits.plugin(id, isWanted))}
        >
          <span className="min-w-0 wrap-anywhere">
            {source} · {enabled ? t(status) : t('Disabled')}
          </span>
        </Checkbox>
      ))}
      {gone.map((id) => (
        <Checkbox key={id} checked onChange={() => edit(edits.plugin(id, false))}>
          <span className="min-w-0 wrap-anywhere">
            {id} {t('(unavailable)')}
          </span>
        </Checkbox>
      ))}
    </div>
  );
}
