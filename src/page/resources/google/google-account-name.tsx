import { useState } from 'react';
import { Button } from '../../shared/kit/button.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Field, TextField } from '../../shared/kit/field.js';
import { Form } from '../../shared/kit/form.js';
import { t } from '../../shared/language/translate.js';
import type { GoogleAccount } from './use-google-account.js';

/** What the user calls the account. A name that comes from elsewhere takes the place of one that is not saved. */
export function GoogleAccountName({ label, account: { busy, configure } }: { label: string; account: GoogleAccount }) {
  const [edited, setEdited] = useState({ of: label, name: label });
  const name = edited.of === label ? edited.name : label;
  const wanted = name.trim();
  return (
    <Disclosure title={t('Account name')}>
      <Form className="flex max-w-120 items-end gap-2 pt-1" onSubmit={() => configure({ label: wanted })}>
        <div className="min-w-0 flex-1">
          <Field label={t('Account name')}>
            <TextField
              maxLength={100}
              value={name}
              onChange={({ target }) => setEdited({ of: label, name: target.value })}
            />
          </Field>
        </div>
        <Button type="submit" look="line" size="md" busy={busy ?? (wanted === '' || wanted === label)}>
          {t('Save name')}
        </Button>
      </Form>
    </Disclosure>
  );
}
