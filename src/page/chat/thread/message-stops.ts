const controls = 'a[href], button, input, select, textarea, summary, [tabindex]';

/**
 * As the `ref` of a conversation, whose messages are marked with `data-message`: all of them are one stop of the Tab
 * key. Up and down lead from one to the next, right and left to what can be done in it. Whoever is in a message finds
 * all its controls with Tab.
 */
export function messageStops(conversation: HTMLElement | null): (() => void) | undefined {
  if (!conversation) return;
  const closed = new WeakSet<HTMLElement>();
  let current: HTMLElement | undefined;
  /** The message whose controls are in use. */
  let entered: HTMLElement | undefined;

  const close = (within: HTMLElement) => {
    for (const control of [within, ...within.querySelectorAll<HTMLElement>(controls)]) {
      if (!control.matches(controls) || control.tabIndex < 0 || control.matches('[data-message]')) continue;
      if (!messageOf(control) || messageOf(control) === entered) continue;
      closed.add(control);
      control.tabIndex = -1;
    }
  };
  const enter = (message: HTMLElement | undefined) => {
    if (message === entered) return;
    const left = entered;
    entered = message;
    if (left) close(left);
    for (const control of message?.querySelectorAll<HTMLElement>(controls) ?? []) {
      if (closed.delete(control)) control.tabIndex = 0;
    }
  };
  const choose = (message: HTMLElement | undefined) => {
    if (current) current.tabIndex = -1;
    current = message;
    if (current) current.tabIndex = 0;
  };

  const observer = new MutationObserver((changes) => {
    for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes]))
      if (node instanceof HTMLElement) close(node);
    // Whoever comes in with Tab begins at the latest message.
    if (!current?.isConnected || !conversation.contains(document.activeElement))
      choose(messagesIn(conversation).at(-1));
  });
  const onFocusIn = ({ target }: FocusEvent) => {
    const message = messageOf(target);
    if (message) choose(message);
    enter(message === target ? undefined : message);
  };
  const onFocusOut = ({ relatedTarget }: FocusEvent) => {
    if (entered && !entered.contains(relatedTarget as Node | null)) enter(undefined);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const target = event.target as HTMLElement;
    const message = messageOf(target);
    if (!message || event.ctrlKey || event.altKey || event.metaKey || event.shiftKey) return;
    if (target.closest('dialog, input, textarea, select')) return; // these have uses of their own for the arrows
    const next = sideways(event.key, target, message) ?? upright(event.key, message, conversation);
    if (!next) return;
    event.preventDefault();
    next.focus({ preventScroll: true });
    next.scrollIntoView({ block: 'nearest' });
  };

  observer.observe(conversation, { childList: true, subtree: true });
  conversation.addEventListener('focusin', onFocusIn);
  conversation.addEventListener('focusout', onFocusOut);
  conversation.addEventListener('keydown', onKeyDown);
  close(conversation);
  choose(messagesIn(conversation).at(-1));
  return () => observer.disconnect();
}

const messagesIn = (conversation: HTMLElement) => [...conversation.querySelectorAll<HTMLElement>('[data-message]')];
const messageOf = (target: EventTarget | null) =>
  target instanceof Element ? (target.closest<HTMLElement>('[data-message]') ?? undefined) : undefined;

function sideways(key: string, from: HTMLElement, message: HTMLElement): HTMLElement | undefined {
  const step = { ArrowRight: 1, ArrowLeft: -1 }[key];
  if (!step) return undefined;
  const stops = [message, ...message.querySelectorAll<HTMLElement>(controls)].filter(
    (element) => element.checkVisibility() && !element.matches(':disabled'),
  );
  return stops[stops.indexOf(from) + step];
}

/** What lies beyond the edge of a long message is read first. */
function upright(key: string, message: HTMLElement, conversation: HTMLElement): HTMLElement | undefined {
  const step = { ArrowDown: 1, ArrowUp: -1 }[key];
  if (!step) return undefined;
  const [own, view] = [message.getBoundingClientRect(), conversation.getBoundingClientRect()];
  if (step > 0 ? own.bottom > view.bottom + 1 : own.top < view.top - 1) return undefined;
  const messages = messagesIn(conversation);
  return messages[messages.indexOf(message) + step];
}
