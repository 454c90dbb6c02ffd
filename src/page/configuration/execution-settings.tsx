import { ExecutionTimeoutSecondsSchema, type SettingsSchema } from '../../contracts/settings/settings.js';
import { Checkbox } from '../shared/kit/checkbox.js';
import { Field } from '../shared/kit/field.js';
import { NumberField } from '../shared/kit/number-field.js';
import { t } from '../shared/language/translate.js';
import { Card } from '../shared/settings/card.js';
import { FieldFault } from '../shared/settings/field-fault.js';
import type { SettingChange } from '../shared/settings/save-changes.js';
import { SettingDraft } from '../shared/settings/setting-draft.js';
import { useDraft } from '../shared/settings/use-draft.js';

/** Offered where there was no limit. */
const FIRST_SECONDS = 600;

export function ExecutionSettings({ settings }: { settings: SettingsSchema }) {
  const saved = settings.executionTimeoutSeconds;
  const [unlimited, setUnlimited] = useDraft(saved === null, 'execution.unlimited');
  const [seconds, setSeconds] = useDraft(saved ?? FIRST_SECONDS, 'execution.seconds');
  const [diagnostics, setDiagnostics] = useDraft(settings.outputDiagnostics, 'execution.diagnostics');

  return (
    <Card
      title={t('Execution time limit')}
      description={t(
        'Unlimited by default. Changes apply to the next Run or message. You can stop an execution at any time.',
      )}
    >
      <SettingDraft
        value={[unlimited, seconds, diagnostics]}
        request={() => executionChange(settings, { unlimited, seconds, diagnostics })}
      />
      <div className="grid gap-2">
        <Checkbox checked={unlimited} onChange={setUnlimited}>
          {t('Unlimited execution time')}
        </Checkbox>
        {!unlimited && (
          <div className="max-w-50 pl-6">
            <Field name="executionTimeoutSeconds" label={t('Time limit (seconds)')}>
              <NumberField
                required
                min={1}
                max={ExecutionTimeoutSecondsSchema.unwrap().maxValue ?? undefined}
                value={seconds}
                onChange={setSeconds}
              />
            </Field>
          </div>
        )}
      </div>
      <Checkbox
        checked={diagnostics}
        onChange={setDiagnostics}
        hint={t(
          'Inspect generated presentations, Word documents, interactive reports, and files for layout crowding or structure issues so Agents can self-polish once.',
        )}
      >
        {t('Enable output quality diagnostics')}
      </Checkbox>
    </Card>
  );
}

interface Edited {
  unlimited: boolean;
  seconds: number;
  diagnostics: boolean;
}

function executionChange(
  { executionTimeoutSeconds, outputDiagnostics }: SettingsSchema,
  { unlimited, seconds, diagnostics }: Edited,
): SettingChange | undefined {
  const limit = unlimited ? null : seconds;
  if (!ExecutionTimeoutSecondsSchema.safeParse(limit).success) {
    throw new FieldFault('executionTimeoutSeconds', t('Enter a valid execution time limit.'));
  }
  const input = {
    ...(limit !== executionTimeoutSeconds && { executionTimeoutSeconds: limit }),
    ...(diagnostics !== outputDiagnostics && { outputDiagnostics: diagnostics }),
  };
  return Object.keys(input).length ? { operation: 'settings.update', input } : undefined;
}
