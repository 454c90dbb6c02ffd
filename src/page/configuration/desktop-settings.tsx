import { APPLICATION_NAME } from '../../contracts/application.js';
import { DesktopSettingsSchema } from '../../contracts/desktop/desktop.js';
import type { SettingsSchema } from '../../contracts/settings/settings.js';
import { ask, type Bridge, otherwise } from '../shared/bridge.js';
import { Button } from '../shared/kit/button.js';
import { Checkbox } from '../shared/kit/checkbox.js';
import { Field } from '../shared/kit/field.js';
import { Notice } from '../shared/kit/notice.js';
import { NumberField } from '../shared/kit/number-field.js';
import { phrase, t } from '../shared/language/translate.js';
import { Card } from '../shared/settings/card.js';
import { FieldFault } from '../shared/settings/field-fault.js';
import type { SettingChange } from '../shared/settings/save-changes.js';
import { SettingDraft } from '../shared/settings/setting-draft.js';
import { isSame, useDraft } from '../shared/settings/use-draft.js';
import { useAct } from '../shared/use-act.js';
import { useOperation } from '../shared/use-operation.js';

const switches = {
  keepRunning: phrase('Keep running when the window closes'),
  lockOnHide: phrase('Lock when hidden (requires a password)'),
  notifyCompleted: phrase('Notify when background work completes'),
  notifyFailed: phrase('Notify when work fails'),
} as const satisfies Partial<Record<keyof DesktopSettingsSchema, string>>;

const notes = [
  phrase('Only your activity in {brand} resets the timer. Drafts are preserved.'),
  phrase('Manage the application password from the menu bar or tray: Password settings.'),
  phrase(
    'An application password does not lock your computer or encrypt local files. Use the OS screen lock to protect the computer.',
  ),
  phrase(
    'On macOS, click the menu bar icon to return; right-click for actions. If the icon is hidden, open {brand} from the Dock. A crowded menu bar or camera notch can hide icons; make space, then Command-drag the icon to a visible position.',
  ),
];

const minutesSchema = DesktopSettingsSchema.shape.autoHideMinutes;

/** What the application does while its window is hidden, and how it tells of it. */
export function DesktopSettings({ api, settings }: { api: Bridge; settings: SettingsSchema }) {
  const [draft, setDraft] = useDraft(settings.desktop, 'notifications.desktop');
  const { autoHideMinutes: minutes } = draft;

  return (
    <Card
      title={t('Background and notifications')}
      description={t('Work continues while hidden. Computer sleep still pauses execution.')}
    >
      <SettingDraft value={draft} request={() => desktopChange(settings.desktop, draft)} />
      <div className="grid gap-1">
        {(Object.keys(switches) as (keyof typeof switches)[]).map((name) => (
          <Checkbox key={name} checked={draft[name]} onChange={(checked) => setDraft({ ...draft, [name]: checked })}>
            {t(switches[name])}
          </Checkbox>
        ))}
      </div>
      <Field name="autoHideMinutes" label={t('Hide after inactivity (minutes; 0 disables)')}>
        <NumberField
          min={0}
          max={minutesSchema.maxValue ?? undefined}
          value={minutes}
          onChange={(autoHideMinutes) => setDraft({ ...draft, autoHideMinutes })}
        />
      </Field>
      <ul className="grid gap-1.5 text-xs text-pretty text-ink-3">
        {notes.map((note) => (
          <li key={note}>{t(note, { brand: APPLICATION_NAME })}</li>
        ))}
      </ul>
      <Notifications api={api} />
    </Card>
  );
}

function desktopChange(saved: DesktopSettingsSchema, draft: DesktopSettingsSchema): SettingChange | undefined {
  if (!minutesSchema.safeParse(draft.autoHideMinutes).success) {
    const fault = t('Hide after inactivity: enter a whole number of minutes from 0 to 1,440.');
    throw new FieldFault('autoHideMinutes', fault);
  }
  return isSame(saved, draft) ? undefined : { operation: 'settings.update', input: { desktop: draft } };
}

/** What the system makes of a notification can only be tried. */
function Notifications({ api }: { api: Bridge }) {
  const { data: status, refresh: look } = useOperation(api, 'desktop.status', {}, 2_000);
  const { busy, error, act } = useAct();
  const test = () =>
    act('testing', async () => {
      await ask(api, 'desktop.notification.test', {}).catch(otherwise('')); // the status tells how things stand
      void look();
    });
  return (
    <div className="grid justify-items-start gap-2">
      {status?.trayAvailable === false && (
        <p role="status">{t('Tray unavailable. Normal window minimization is used.')}</p>
      )}
      <Button look="line" busy={busy} onClick={test}>
        {t('Send test notification')}
      </Button>
      <p role="status" className="text-pretty text-ink-2">
        {t('Notification status: {status}. Check system notification permissions and Focus if nothing appears.', {
          status: t(status?.notificationStatus ?? 'not-tested'),
        })}
      </p>
      {error && <Notice tone="bad">{error}</Notice>}
    </div>
  );
}
