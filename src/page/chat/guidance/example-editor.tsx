import { type ReactNode, useRef } from 'react';
import { Button } from '../../shared/kit/button.js';
import { Field, TextArea, TextField } from '../../shared/kit/field.js';
import { Form } from '../../shared/kit/form.js';
import { Select } from '../../shared/kit/select.js';
import { t } from '../../shared/language/translate.js';
import { type Editing, type ExampleEdit, useExampleEdit } from './use-example-edit.js';

interface Props {
  edit: ExampleEdit;
  /** Reads the examples again. */
  onSaved: () => Promise<unknown>;
  onClose: () => void;
}

/** Adds, changes or removes one example. */
export function ExampleEditor({ edit, onSaved, onClose }: Props) {
  const editing = useExampleEdit(edit, async () => {
    await onSaved();
    onClose();
  });
  const { step, suggest, save, busy, error } = editing;
  const isRemoval = edit.action === 'remove';
  return (
    <Form className="grid gap-3" onSubmit={() => void (isRemoval || step === 'review' ? save() : suggest())}>
      {isRemoval ? (
        <Removal {...edit} />
      ) : step === 'prompt' ? (
        <PromptField {...editing} />
      ) : (
        <Review {...editing} {...edit} />
      )}
      {error && (
        <p role="alert" className="text-pretty wrap-anywhere text-bad-ink">
          {error}
        </p>
      )}
      <div className="flex justify-end gap-2">
        <Button look="line" busy={busy} onClick={onClose}>
          {t('Cancel')}
        </Button>
        {isRemoval ? (
          <Button look="danger" type="submit" busy={busy}>
            {t('Remove')}
          </Button>
        ) : (
          <StepButtons {...editing} />
        )}
      </div>
    </Form>
  );
}

const Removal = ({ item }: ExampleEdit): ReactNode => (
  <div>
    <p>{t('Remove this prompt example?')}</p>
    <p className="font-medium wrap-anywhere">{item?.title ?? item?.prompt}</p>
  </div>
);

const PromptField = ({ draft, change, busy }: Editing) => (
  <Field label={t('Prompt')}>
    <TextArea
      autoFocus
      rows={4}
      maxLength={4_000}
      disabled={busy !== undefined}
      value={draft.prompt}
      onChange={({ target }) => change({ prompt: target.value })}
    />
  </Field>
);

const NEW = 'new';
/** Never equals `NEW`, whatever a category is called. */
const choiceOf = (category: string): string => `=${category}`;

function Review({ draft, change, isSuggested, busy, snapshot }: Editing & ExampleEdit) {
  const { title, category, isNew } = draft;
  const name = useRef<HTMLInputElement>(null);
  const goToName = (event: Event) => {
    if (!name.current) return;
    event.preventDefault();
    name.current.focus();
  };
  return (
    <>
      <Field label={t('Suggested title')}>
        <TextField
          maxLength={160}
          disabled={busy !== undefined}
          value={title}
          onChange={({ target }) => change({ title: target.value })}
        />
      </Field>
      <Field
        label={t('Category')}
        hint={
          isSuggested
            ? t('Confirm the suggested category or choose another.')
            : t('Choose an existing category or create a new one.')
        }
      >
        <Select
          value={isNew ? NEW : category === undefined ? '' : choiceOf(category)}
          busy={busy}
          onCloseAutoFocus={goToName}
          choices={[
            { value: '', label: t('Choose a category'), disabled: true },
            ...snapshot.groups.map((group) => ({ value: choiceOf(group.title), label: group.title })),
            { value: NEW, label: t('Create a new category') },
          ]}
          onChange={(choice) =>
            change(choice === NEW ? { isNew: true, category: undefined } : { isNew: false, category: choice.slice(1) })
          }
        />
      </Field>
      {isNew && (
        <Field label={t('Category name')}>
          <TextField
            ref={name}
            autoFocus
            maxLength={160}
            disabled={busy !== undefined}
            value={category ?? ''}
            onChange={({ target }) => change({ category: target.value })}
          />
        </Field>
      )}
    </>
  );
}

function StepButtons({ step, back, canSuggest, canSave, busy }: Editing) {
  if (step === 'prompt') {
    return (
      <Button look="solid" type="submit" busy={busy} disabled={!canSuggest}>
        {busy ? t('Generating title…') : t('Review title and category')}
      </Button>
    );
  }
  return (
    <>
      <Button look="line" busy={busy} onClick={back}>
        {t('Back')}
      </Button>
      <Button look="solid" type="submit" busy={busy} disabled={!canSave}>
        {t('Confirm and save')}
      </Button>
    </>
  );
}
