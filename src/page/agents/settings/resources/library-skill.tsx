import { TriangleAlert } from 'lucide-react';
import { Badge } from '../../../shared/kit/badge.js';
import { Checkbox } from '../../../shared/kit/checkbox.js';
import { Disclosure } from '../../../shared/kit/disclosure.js';
import { Select } from '../../../shared/kit/select.js';
import { t } from '../../../shared/language/translate.js';
import type { ResourceCatalog } from '../../../shared/resource-catalog.js';
import { edits } from './agent-resources.js';
import type { ResourceChoices } from './use-resource-choices.js';

interface Props {
  skill: ResourceCatalog['skills'][number];
  /** The version that the agent has, if it has the skill. A newer one never replaces it by itself. */
  chosen: string | undefined;
  hasShell: boolean;
  edit: ResourceChoices['edit'];
}

/** A skill that agents share. Only its latest version tells a name. */
export function LibrarySkill({ skill, chosen, hasShell, edit }: Props) {
  const { id, enabled, method, versions } = skill;
  const latest = versions.at(-1);
  if (!latest) return null;
  const { name, description } = latest;
  const needsShell = chosen !== undefined && method === 'cli' && !hasShell;
  return (
    <div className="grid gap-1 border-t border-line pt-3">
      <Checkbox
        checked={chosen !== undefined}
        onChange={(isWanted) => edit(edits.librarySkill(id, latest.version, isWanted))}
      >
        <span className="min-w-0 wrap-anywhere">
          {name}
          {!enabled && ` · ${t('Disabled globally')}`}
        </span>
      </Checkbox>
      <div className="grid justify-items-start gap-2 pl-6">
        {needsShell && (
          <p role="status">
            <Badge tone="warn" icon={TriangleAlert}>
              {t('Selected · CLI execution permission missing')}
            </Badge>
          </p>
        )}
        <p className="text-xs text-ink-3">
          {t('Shared · version {version}', { version: (chosen ?? latest.version).slice(0, 8) })}
        </p>
        {chosen !== undefined && (
          <Select
            look="filter"
            label={t('{v0} version', { v0: name })}
            value={chosen}
            choices={versions.map(({ version, createdAt }, index) => ({
              value: version,
              label: `${index + 1} · ${createdAt.slice(0, 10)} · ${version.slice(0, 8)}`,
            }))}
            onChange={(version) => edit(edits.skillVersion(id, version))}
          />
        )}
        <Disclosure title={t('Description')}>
          <p className="text-pretty wrap-anywhere">{description}</p>
        </Disclosure>
      </div>
    </div>
  );
}
