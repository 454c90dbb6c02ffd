import { Bot, CornerDownLeft, MessageSquare, Pencil, Plus, Trash2, X } from 'lucide-react';
import { useState } from 'react';
import type {
  GuidanceGroupSchema,
  GuidanceItemSchema,
  GuidanceSnapshotSchema,
} from '../../../contracts/agents/guidance.js';
import { catalogIcon } from '../../shared/avatar/catalog-icon.js';
import { Button } from '../../shared/kit/button.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { IconButton } from '../../shared/kit/icon-button.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { ExampleEditor } from './example-editor.js';
import type { ExampleEdit } from './use-example-edit.js';

interface Props {
  guidance: { data: GuidanceSnapshotSchema | undefined; error: string; refresh: () => Promise<boolean> };
  disabled: boolean;
  onSelect: (example: GuidanceItemSchema) => void;
  onClose: () => void;
}

/** The prompt examples of an agent by category, or the one that is being edited. */
export function PromptMenu({ guidance, disabled, onSelect, onClose }: Props) {
  useUiLocale();
  const { data, error, refresh } = guidance;
  const [edit, setEdit] = useState<ExampleEdit>();
  const canEdit = data?.revision !== undefined && !error && !disabled;
  return (
    <div className="grid gap-3">
      <div className="flex items-start gap-2">
        <div className="min-w-0 flex-1">
          <h2 className="text-lg font-semibold">{t('Prompt examples')}</h2>
          <p className="text-ink-2">{edit ? t('Manage prompt example') : t('Expand a category to choose a prompt.')}</p>
        </div>
        <IconButton icon={X} label={t('Close')} onClick={onClose} />
      </div>
      {canEdit && !edit && (
        <Button
          look="line"
          icon={Plus}
          onClick={() => setEdit({ snapshot: data, action: 'add' })}
          className="justify-self-start"
        >
          {t('Add prompt example')}
        </Button>
      )}
      {edit ? (
        <ExampleEditor edit={edit} onSaved={refresh} onClose={() => setEdit(undefined)} />
      ) : error ? (
        <p role="alert" className="text-pretty text-bad-ink">
          {error} <Button onClick={() => void refresh()}>{t('Retry')}</Button>
        </p>
      ) : !data ? (
        <p role="status" className="animate-late text-ink-3">
          {t('Loading prompt examples…')}
        </p>
      ) : data.groups.length === 0 ? (
        <p className="text-ink-2">{t('No prompt examples available.')}</p>
      ) : (
        data.groups.map((group) => (
          <Disclosure key={group.title} title={<CategoryTitle {...group} />}>
            <ul className="-mx-2 grid gap-1">
              {group.items.map((item) => (
                <li key={item.id} className="flex items-start gap-1">
                  <Example item={item} disabled={disabled} onSelect={onSelect} />
                  {canEdit && (
                    <>
                      <IconButton
                        icon={Pencil}
                        label={t('Edit prompt example')}
                        onClick={() => setEdit({ snapshot: data, action: 'edit', item })}
                      />
                      <Button
                        icon={Trash2}
                        title={t('Remove prompt example')}
                        aria-label={t('Remove prompt example')}
                        onClick={() => setEdit({ snapshot: data, action: 'remove', item })}
                      >
                        {t('Delete')}
                      </Button>
                    </>
                  )}
                </li>
              ))}
            </ul>
          </Disclosure>
        ))
      )}
    </div>
  );
}

const CategoryTitle = ({ title, icon, items }: GuidanceGroupSchema) => (
  <>
    {icon === 'bot' ? (
      <Bot aria-hidden className="size-4" strokeWidth={1.75} />
    ) : (
      (catalogIcon(`lucide:${icon}`) ?? <MessageSquare aria-hidden className="size-4" strokeWidth={1.75} />)
    )}
    <span className="min-w-0 wrap-anywhere">{title}</span>
    <span className="font-normal text-ink-3 tabular-nums">{items.length}</span>
  </>
);

interface ExampleProps extends Pick<Props, 'disabled' | 'onSelect'> {
  item: GuidanceItemSchema;
}

const Example = ({ item, disabled, onSelect }: ExampleProps) => (
  <button
    type="button"
    disabled={disabled}
    onClick={() => onSelect(item)}
    className="flex min-w-0 flex-1 items-start gap-2 rounded-md px-2 py-1 text-left hover:not-disabled:bg-fill disabled:opacity-45"
  >
    <span className="min-w-0 flex-1">
      <span className="block font-medium wrap-anywhere">{item.title ?? item.prompt}</span>
      {item.title && <span className="line-clamp-3 text-xs wrap-anywhere text-ink-2">{item.prompt}</span>}
    </span>
    <CornerDownLeft aria-hidden className="mt-1 size-3.5 shrink-0 text-ink-3" strokeWidth={1.75} />
  </button>
);
