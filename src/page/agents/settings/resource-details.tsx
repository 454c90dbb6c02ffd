import { useEffect, useMemo, useState } from 'react';
import type { ResourceEntrySchema } from '../../../contracts/agents/resources.js';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Notice } from '../../shared/kit/notice.js';
import { TextView } from '../../shared/kit/text-view.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { ResourceText } from './resource-text.js';
import { readSkill } from './skill-text.js';

interface Props {
  api: Bridge;
  agentId: string;
  resource: ResourceEntrySchema;
  /** The other files in the folder of a skill. */
  supporting?: readonly ResourceEntrySchema[];
}

export const isSkill = ({ path }: Pick<ResourceEntrySchema, 'path'>): boolean => path.endsWith('/SKILL.md');

/** One file of an agent, behind its name. */
export function ResourceDetails({ api, agentId, resource, supporting = [] }: Props) {
  const [file] = useState(() => new ResourceText(api, agentId, resource));
  const text = useStore(file, (state) => state.text);
  const named = isSkill(resource);
  useEffect(() => {
    if (named) void file.want(); // its text has its name
  }, [file, named]);
  const skill = useMemo(() => (named && text !== undefined ? readSkill(text) : undefined), [named, text]);
  const parts = resource.path.split('/');
  const name = named ? skill?.name || parts.at(-2) || t('Skill') : (parts.at(-1) ?? '');
  const shown = skill?.instructions ?? text;

  return (
    <Disclosure title={name}>
      <div className="grid gap-2">
        <Reading file={file} />
        {skill?.description && <p className="text-pretty wrap-anywhere">{skill.description}</p>}
        {shown && <TextView label={name}>{shown}</TextView>}
        {shown === '' && <p>{t('No instructions saved.')}</p>}
        {supporting.length > 0 && (
          <Disclosure title={t('Supporting files ({count})', { count: supporting.length })}>
            <div className="grid gap-1">
              {supporting.map((each) => (
                <ResourceDetails key={`${each.path} ${each.sha256}`} api={api} agentId={agentId} resource={each} />
              ))}
            </div>
          </Disclosure>
        )}
      </div>
    </Disclosure>
  );
}

/** Begins when it is first seen. */
function Reading({ file }: { file: ResourceText }) {
  const { busy, error } = useStore(file, (state) => state);
  useEffect(() => void file.want(), [file]);
  if (busy) return <p role="status">{t('Loading…')}</p>;
  if (!error) return null;
  return (
    <Notice tone="bad" actions={<Button onClick={() => void file.read()}>{t('Retry')}</Button>}>
      {error}
    </Notice>
  );
}
