import { useState } from 'react';
import { Button } from '../../shared/kit/button.js';
import { Field, TextArea } from '../../shared/kit/field.js';
import { Form } from '../../shared/kit/form.js';
import { t } from '../../shared/language/translate.js';

interface Props {
  send: (text: string) => Promise<void>;
  busy: boolean;
  /** An answer is what the assistant waits for. */
  isNext: boolean;
}

export function ReplyForm({ send, busy, isNext }: Props) {
  const [draft, setDraft] = useState('');
  const isBlank = !draft.trim();
  const submit = async () => {
    if (busy || isBlank) return;
    setDraft(''); // it stands in the conversation now, and the next one can be written meanwhile
    await send(draft.trim()).catch(() => setDraft((next) => next || draft));
  };
  return (
    <Form aria-label={t('Reply to setup assistant')} onSubmit={submit} className="grid gap-2">
      <Field label={t('Ask or reply here')}>
        <TextArea
          aria-label={t('Setup reply')}
          placeholder={t('Add requirements or ask for help…')}
          maxLength={4_000}
          value={draft}
          onChange={({ target }) => setDraft(target.value)}
        />
      </Field>
      <Button
        type="submit"
        look={isNext ? 'solid' : 'line'}
        size="md"
        busy={busy || isBlank}
        className="justify-self-end"
      >
        {t('Send reply')}
      </Button>
    </Form>
  );
}
