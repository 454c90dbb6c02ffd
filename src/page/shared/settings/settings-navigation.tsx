import { createContext, type ReactNode, use, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { hasFaults } from '../kit/faults.js';
import { FaultsContext } from '../kit/form.js';
import { SideItem, SideList } from '../kit/side-list.js';
import { t } from '../language/translate.js';
import { ActiveTab } from '../use-active.js';
import { KeptEditsContext } from './kept-edits.js';

interface Category {
  id: string;
  /** In English. */
  label: string;
}

/** The category in view; nothing where there are none. */
export const CategoryContext = createContext<Category | undefined>(undefined);

interface NavigationProps {
  categories: readonly [Category, ...Category[]];
  initial?: string;
  children: ReactNode;
}

/** The categories of a settings dialog, beside the one in view. */
export function SettingsNavigation({ categories, initial, children }: NavigationProps) {
  const kept = use(KeptEditsContext);
  const [id, setId] = useState(initial ?? kept?.category);
  const active = categories.find((category) => category.id === id) ?? categories[0];
  const content = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => void content.current?.scrollTo(0, 0), [active.id]);
  useEffect(() => kept?.show(active.id), [kept, active.id]);

  const faults = use(FaultsContext);
  useEffect(() => {
    if (!hasFaults(faults)) return;
    const lead = requestAnimationFrame(() => {
      const field = content.current?.querySelector<HTMLElement>('[aria-invalid=true]');
      const panel = field?.closest<HTMLElement>('[data-category]');
      if (panel) flushSync(() => setId(panel.dataset.category));
      field?.focus();
    });
    return () => cancelAnimationFrame(lead);
  }, [faults]);

  return (
    <div className="flex min-h-0 flex-1 border-t border-line">
      <SideList label={t('Settings categories')}>
        {categories.map((category) => (
          <SideItem key={category.id} current={category === active} onChoose={() => setId(category.id)}>
            {t(category.label)}
          </SideItem>
        ))}
      </SideList>
      <div
        ref={content}
        className="min-w-0 flex-1 scroll-py-4 overflow-y-auto p-6 pr-4 [scrollbar-gutter:stable] max-[720px]:p-4 max-[720px]:pr-2"
      >
        <h2 className="text-lg font-semibold">{t(active.label)}</h2>
        <CategoryContext value={active}>{children}</CategoryContext>
      </div>
    </div>
  );
}

/** Shown with its category. Once it has been shown it stays in place, and so does what was edited in it. */
export function SettingsPanel({ category, children }: { category: string; children: ReactNode }) {
  const active = use(CategoryContext);
  const shown = !active || active.id === category;
  const hasEdits = use(KeptEditsContext)?.isIn(category) ?? false; // they are saved with the others
  const [opened, setOpened] = useState(shown || hasEdits);
  if (shown && !opened) setOpened(true);
  return (
    <div hidden={!shown} data-category={category}>
      <ActiveTab value={use(ActiveTab) && shown}>{opened && children}</ActiveTab>
    </div>
  );
}
