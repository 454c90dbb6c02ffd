import { History, MessageSquareText } from 'lucide-react';
import { Button } from '../../shared/kit/button.js';
import { Checkbox } from '../../shared/kit/checkbox.js';
import { ChoiceCard, ChoiceCards } from '../../shared/kit/choice-cards.js';
import { Field, TextArea } from '../../shared/kit/field.js';
import { Form } from '../../shared/kit/form.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import type { ReviewDesk } from './review-desk.js';

/** Asks for a review, with what the user has to say or without. */
export function RequestForm({ desk }: { desk: ReviewDesk }) {
  const { text, source, reviewOnly, busy } = useStore(desk, (state) => state);
  const isDescribed = source === 'describe';
  return (
    <Form onSubmit={() => void desk.submit()} className="grid gap-3">
      <fieldset disabled={busy !== undefined} className="grid gap-3">
        <div className="grid gap-1">
          <p className="font-medium">{t('How should we find improvements?')}</p>
          <ChoiceCards
            label={t('How should we find improvements?')}
            value={source}
            onChange={(chosen) => desk.edit({ source: chosen })}
          >
            <ChoiceCard value="describe" icon={MessageSquareText} title={t('Describe a problem')} />
            <ChoiceCard value="recent" icon={History} title={t('Review recent results automatically')} />
          </ChoiceCards>
        </div>
        {isDescribed ? (
          <Field label={t('What should improve?')}>
            <TextArea
              autoFocus
              value={text}
              onChange={({ target }) => desk.edit({ text: target.value })}
              maxLength={2_000}
              rows={4}
              placeholder={t(
                'For example: the report is too long. Start with three key findings and keep the sources.',
              )}
            />
          </Field>
        ) : (
          <p className="text-pretty text-ink-2">
            {t(
              "We will review this Agent's recent tasks and instructions. If there are no recent tasks, we can only review its instructions. No task runs automatically.",
            )}
          </p>
        )}
        <Checkbox checked={reviewOnly} onChange={(chosen) => desk.edit({ reviewOnly: chosen })}>
          {t('Advice only — do not prepare changes')}
        </Checkbox>
      </fieldset>
      <div className="flex flex-wrap items-center justify-end gap-2">
        <p className="min-w-48 flex-1 text-xs text-pretty text-ink-3">
          {t('Uses your configured review model. Generating a suggestion does not change the Agent or run its tasks.')}
        </p>
        <Button type="submit" look="solid" size="md" busy={busy} disabled={isDescribed && !text.trim()}>
          {submitLabel(busy !== undefined, reviewOnly)}
        </Button>
      </div>
    </Form>
  );
}

function submitLabel(isBusy: boolean, isAdvice: boolean): string {
  if (isBusy) return t('Reviewing…');
  return isAdvice ? t('Get advice') : t('Generate suggestion');
}
