import { ChevronDown } from 'lucide-react';
import { Popover as Radix } from 'radix-ui';
import { type ComponentProps, type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import { t } from '../language/translate.js';
import { classes } from './classes.js';
import { TextField } from './field.js';

interface Props extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  value: string;
  onChange: (value: string) => void;
  suggestions: readonly string[];
}

/** A text that is typed freely or picked from a list. All are offered until the user types, then those that match. */
export function SuggestField({ value, onChange, suggestions, ...rest }: Props) {
  const id = useId();
  const frame = useRef<HTMLDivElement>(null);
  const [open, setOpen] = useState(false);
  const [typed, setTyped] = useState(false);
  const [marked, setMarked] = useState(-1);
  const query = value.trim().toLowerCase();
  const shown = typed ? suggestions.filter((text) => text.toLowerCase().includes(query)) : suggestions;
  const visible = open && shown.some((text) => text !== value);

  useEffect(() => void document.getElementById(`${id}${marked}`)?.scrollIntoView({ block: 'nearest' }), [id, marked]);

  const show = (isOpen: boolean, isTyped = false) => {
    setOpen(isOpen);
    setTyped(isTyped);
    setMarked(isOpen && !isTyped ? suggestions.indexOf(value) : -1);
  };
  const pick = (text: string) => {
    onChange(text);
    show(false);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    const chosen = shown[marked];
    if (step) {
      if (visible) setMarked((Math.max(marked, step > 0 ? -1 : 0) + step + shown.length) % shown.length);
      else show(true);
    } else if (event.key === 'Enter' && visible && chosen !== undefined) pick(chosen);
    else return;
    event.preventDefault();
  };

  return (
    <Radix.Root open={visible} onOpenChange={(isOpen) => isOpen || show(false)}>
      <Radix.Anchor ref={frame} className="relative min-w-0 flex-1">
        <TextField
          role="combobox"
          aria-expanded={visible}
          aria-controls={id}
          aria-autocomplete="list"
          aria-activedescendant={visible && marked >= 0 ? `${id}${marked}` : undefined}
          autoComplete="off"
          spellCheck={false}
          className="pr-8"
          value={value}
          onChange={({ target }) => {
            onChange(target.value);
            show(true, true);
          }}
          onMouseDown={({ detail, currentTarget: field }) => {
            if (detail === 2) field.setSelectionRange(0, 0); // a double click marks a word, but not where all is marked
          }}
          onClick={({ currentTarget: field }) => {
            if (!open && field.selectionStart === field.selectionEnd) field.select(); // what is typed now is another value
            if (!visible) show(true);
          }}
          onKeyDown={onKeyDown}
          onBlur={() => show(false)}
          {...rest}
        />
        <ChevronDown
          aria-hidden
          className="pointer-events-none absolute top-2 right-2.5 size-4 text-ink-2"
          strokeWidth={1.75}
        />
      </Radix.Anchor>
      {/* Not in a portal: a dialog lets the wheel scroll only what is inside it. */}
      <Radix.Content
        role="listbox"
        aria-label={t('Suggestions')}
        id={id}
        align="start"
        sideOffset={4}
        collisionPadding={8}
        onOpenAutoFocus={(event) => event.preventDefault()}
        onInteractOutside={(event) => frame.current?.contains(event.target as Node) && event.preventDefault()}
        onMouseDown={(event) => event.preventDefault()} // the focus stays in the field
        className="z-50 max-h-[min(264px,var(--radix-popover-content-available-height))] w-(--radix-popover-trigger-width) animate-menu overflow-y-auto rounded-lg border border-line bg-raised p-1 shadow-float outline-0"
      >
        {shown.map((text, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard stays in the field, which handles it
          <div
            key={text}
            id={`${id}${index}`}
            role="option"
            aria-selected={index === marked}
            tabIndex={-1}
            onPointerMove={() => setMarked(index)}
            onClick={() => pick(text)}
            className={classes('rounded-md px-2 py-1 wrap-anywhere outline-0', index === marked && 'bg-fill')}
          >
            {text}
          </div>
        ))}
      </Radix.Content>
    </Radix.Root>
  );
}
