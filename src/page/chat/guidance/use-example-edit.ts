import { useState } from 'react';
import type {
  GuidanceChangeSchema,
  GuidanceItemSchema,
  GuidanceSnapshotSchema,
} from '../../../contracts/agents/guidance.js';
import { otherwise } from '../../shared/bridge.js';
import { t } from '../../shared/language/translate.js';
import { useAct } from '../../shared/use-act.js';
import { useConversation } from '../conversation.js';

export interface ExampleEdit {
  /** As the user saw the examples: the host refuses a change of others. */
  snapshot: GuidanceSnapshotSchema;
  action: 'add' | 'edit' | 'remove';
  item?: GuidanceItemSchema;
}

interface Draft {
  prompt: string;
  title: string;
  /** Undefined until one is chosen. */
  category: string | undefined;
  /** The category is one that does not exist yet. */
  isNew: boolean;
}

/** What the user makes of an example. Its title and its category are suggested for review before it is saved. */
export function useExampleEdit({ snapshot, action, item }: ExampleEdit, onSaved: () => Promise<void>) {
  const { store, target } = useConversation();
  const { transport } = store;
  const { busy, error, act } = useAct<'suggesting' | 'saving'>();
  const [promptId] = useState(() => item?.id ?? crypto.randomUUID());
  const [draft, setDraft] = useState<Draft>({
    prompt: item?.prompt ?? '',
    title: '',
    category: undefined,
    isNew: false,
  });
  const [step, setStep] = useState<'prompt' | 'review'>('prompt');
  const [isSuggested, setSuggested] = useState(false);
  const prompt = draft.prompt.trim();
  const title = draft.title.trim();
  const category = draft.category?.trim() ?? '';

  const suggest = () =>
    act('suggesting', async () => {
      const [suggestedTitle, suggestion] = await Promise.all([
        transport.generateGuidanceTitle(prompt),
        transport.suggestGuidance(target, prompt),
      ]);
      const isNew = snapshot.groups.length === 0;
      setDraft((last) => ({ ...last, title: suggestedTitle, category: suggestion ?? undefined, isNew }));
      setSuggested(suggestion !== null);
      setStep('review');
    });
  const save = () =>
    act('saving', async () => {
      const base = { agentId: snapshot.agentId, expectedRevision: snapshot.revision ?? '', promptId };
      const change: GuidanceChangeSchema =
        action === 'remove' ? { action, ...base } : { action, ...base, category, title, prompt };
      await transport.changeGuidance(change).catch(otherwise(t('Could not update prompt examples.')));
      await onSaved();
    });
  return {
    draft,
    change: (part: Partial<Draft>) => setDraft({ ...draft, ...part }),
    step,
    back: () => setStep('prompt'),
    isSuggested,
    canSuggest: prompt !== '',
    canSave: prompt !== '' && title !== '' && category !== '',
    suggest,
    save,
    busy,
    error,
  };
}
export type Editing = ReturnType<typeof useExampleEdit>;
