import { useState } from 'react';
import { Field } from '../../shared/kit/field.js';
import { Section } from '../../shared/kit/section.js';
import { Select } from '../../shared/kit/select.js';
import { t } from '../../shared/language/translate.js';
import { Deed } from './deed.js';
import { useJourney } from './journey-context.js';
import { connectAccount } from './journey-deeds.js';
import { Descriptions, useWasTried } from './missing-operations.js';

/** Gives the request an account: one that is there, or a new one. */
export function ConnectAccount() {
  const { journey, facts, supported, isPartlyUsable } = useJourney();
  const { accounts, view } = facts;
  const wasTried = useWasTried();
  const [chosen, setChosen] = useState('');
  const isOpen = accounts.length > 1 && !accounts.some(({ id }) => id === chosen);
  const title = isPartlyUsable ? t('Set up available operations') : t('Connect your account');
  return (
    <Section title={title}>
      {isPartlyUsable && (
        <>
          <Descriptions of={supported.map(({ description }) => description)} />
          <p className="text-pretty text-ink-2">
            {t(
              'Continue with sign-in, app access and a trial of these operations. All requirements stay saved; the full request remains incomplete until the missing operations are supported and verified.',
            )}
          </p>
        </>
      )}
      {accounts.length > 1 && (
        <Field label={t('Choose an account')}>
          <Select
            label={t('Setup account')}
            value={chosen}
            onChange={setChosen}
            choices={[
              { value: '', label: t('Choose an account') },
              ...accounts.map(({ id, accountEmail, label }) => ({
                value: id,
                label: `${accountEmail ?? label} · ${id.slice(0, 8)}`,
              })),
            ]}
          />
        </Field>
      )}
      <Deed
        look={isPartlyUsable && !wasTried ? 'line' : 'solid'}
        isClosed={isOpen}
        work={() => connectAccount(journey.api, view.creation, accounts.length > 1 ? chosen : '')}
      >
        {isPartlyUsable ? title : t('Prepare connection')}
      </Deed>
    </Section>
  );
}
