import { Button } from '../../shared/kit/button.js';
import { Notice } from '../../shared/kit/notice.js';
import { Section } from '../../shared/kit/section.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import type { ModelSetup } from './model-setup.js';

/** The next thing to press, brought into view for the keyboard and for everybody else. */
const focus = (button: HTMLButtonElement | null) => void button?.focus();

export function TestStep({ setup, onComplete }: { setup: ModelSetup; onComplete: () => void }) {
  const { busy, tested } = useStore(setup.store, (state) => state);
  return (
    <Section
      title={t('3. Test your connection')}
      hint={t(
        'Send a short test to your selected model. This uses API credit or subscription allowance. Saving settings alone does not verify access.',
      )}
    >
      {tested && (
        <Notice tone="ok">{t('Your model answered successfully. You’re ready for your first conversation.')}</Notice>
      )}
      <div className="flex gap-2">
        <Button ref={focus} look={tested ? 'line' : 'solid'} size="md" busy={!!busy} onClick={() => void setup.test()}>
          {busy === 'testing' ? t('Testing…') : t('Test connection')}
        </Button>
        {tested && (
          <Button ref={focus} look="solid" size="md" onClick={onComplete}>
            {t('Start chatting')}
          </Button>
        )}
      </div>
    </Section>
  );
}
