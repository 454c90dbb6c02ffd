import type { Bridge } from '../../shared/bridge.js';
import { Field, TextArea, TextField } from '../../shared/kit/field.js';
import { PathField } from '../../shared/kit/path-field.js';
import { t } from '../../shared/language/translate.js';
import { creationMethods } from './creation-methods.js';
import type { SkillDraft } from './skill-draft.js';

interface Props {
  api: Bridge;
  draft: SkillDraft;
  onChange: (part: Partial<SkillDraft>) => void;
}

/** What a skill is made of, and what a source that is no skill yet does not tell. */
export function SkillFields({ api, draft, onChange }: Props) {
  const { source, placeholder, examples, takesText } = creationMethods[draft.method];
  return (
    <>
      {examples && (
        <div className="grid grid-cols-[1fr_2fr] items-end gap-4 max-[720px]:grid-cols-1">
          <Field label={t('Skill name (optional)')}>
            <TextField
              maxLength={100}
              spellCheck={false}
              placeholder={examples.name}
              value={draft.name}
              onChange={({ target }) => onChange({ name: target.value })}
            />
          </Field>
          <Field label={t('What is this skill for? (simple description — model combines with document)')}>
            <TextField
              maxLength={1_000}
              placeholder={t(examples.purpose)}
              value={draft.purpose}
              onChange={({ target }) => onChange({ purpose: target.value })}
            />
          </Field>
        </div>
      )}
      <Field name="source" label={t(source)}>
        <SourceField api={api} draft={draft} placeholder={placeholder} onChange={onChange} />
      </Field>
      {takesText && (
        <Field name="content" label={t('Or paste specification / document content (optional)')}>
          <TextArea
            rows={4}
            placeholder={t('Paste OpenAPI JSON/YAML, API endpoint documentation, or Markdown reference text…')}
            value={draft.content}
            onChange={({ target }) => onChange({ content: target.value })}
          />
        </Field>
      )}
    </>
  );
}

/** Folders and documents can be chosen; a program or an address is known by its name. */
function SourceField({ api, draft, placeholder, onChange }: Props & { placeholder: string }) {
  const field = { maxLength: 2_000, placeholder, value: draft.source };
  const change = (source: string) => onChange({ source });
  switch (draft.method) {
    case 'folder':
      return <PathField {...field} api={api} mode="directory" choose={t('Choose skill folder…')} onChange={change} />;
    case 'document':
      return <PathField {...field} api={api} mode="file" choose={t('Choose document file…')} onChange={change} />;
    default:
      return <TextField {...field} spellCheck={false} onChange={({ target }) => change(target.value)} />;
  }
}
