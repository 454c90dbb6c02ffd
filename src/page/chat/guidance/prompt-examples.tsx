import { CircleQuestionMark } from 'lucide-react';
import { Suspense, useRef, useState } from 'react';
import type { GuidanceItemSchema } from '../../../contracts/agents/guidance.js';
import { otherwise } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Popover } from '../../shared/kit/popover.js';
import { t } from '../../shared/language/translate.js';
import { lazily } from '../../shared/screen.js';
import { useReading } from '../../shared/use-reading.js';
import { useConversation } from '../conversation.js';

const PromptMenu = lazily(async () => (await import('./prompt-menu.js')).PromptMenu);

interface Props {
  disabled: boolean;
  onSelect: (example: GuidanceItemSchema) => void;
}

/** Opens what the agent suggests to ask. */
export function PromptExamples({ disabled, onSelect }: Props) {
  const { store, target } = useConversation();
  const { transport } = store;
  const [isOpen, setOpen] = useState(false);
  const wasSelected = useRef(false);
  const guidance = useReading(target.id, () =>
    transport.readGuidance(target).catch(otherwise('Could not load prompt examples.')),
  );
  const open = (next: boolean) => {
    setOpen(next);
    wasSelected.current = false;
    if (next) void guidance.refresh();
  };
  return (
    <Popover
      label={t('Prompt examples')}
      open={isOpen}
      onOpenChange={open}
      side="top"
      align="start"
      size="panel"
      // After a choice the user goes on in the composer.
      onCloseAutoFocus={(event) => wasSelected.current && event.preventDefault()}
      trigger={
        <Button icon={CircleQuestionMark} disabled={disabled}>
          <span className="bar-label">{t('Prompt examples')}</span>
        </Button>
      }
    >
      <Suspense>
        <PromptMenu
          guidance={guidance}
          disabled={disabled}
          onClose={() => open(false)}
          onSelect={(example) => {
            open(false);
            wasSelected.current = true;
            onSelect(example);
          }}
        />
      </Suspense>
    </Popover>
  );
}
