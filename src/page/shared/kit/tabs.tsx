import { Tabs as Radix } from 'radix-ui';
import type { ReactNode } from 'react';
import { classes } from './classes.js';

interface TabsProps<Value extends string> {
  value: Value;
  onChange: (value: Value) => void;
  className?: string;
  children: ReactNode;
}

/** The arrow keys move between the tabs, Enter and Space choose: what a tab shows may take the focus. */
export const Tabs = <Value extends string>({ value, onChange, className, children }: TabsProps<Value>) => (
  <Radix.Root
    value={value}
    onValueChange={(chosen) => onChange(chosen as Value)}
    activationMode="manual"
    className={className}
  >
    {children}
  </Radix.Root>
);

export const TabList = ({ label, children }: { label: string; children: ReactNode }) => (
  <Radix.List aria-label={label} className="flex min-w-0 gap-0.5 overflow-x-auto [scrollbar-width:none]">
    {children}
  </Radix.List>
);

export const Tab = ({ value, children }: { value: string; children: ReactNode }) => (
  <Radix.Trigger
    value={value}
    className={classes(
      'h-7 rounded-md px-3 max-[520px]:px-1.5 font-medium whitespace-nowrap text-ink-2 hover:bg-fill hover:text-ink',
      'focus-visible:-outline-offset-2 data-[state=active]:bg-fill-strong data-[state=active]:text-ink',
    )}
  >
    {children}
  </Radix.Trigger>
);

interface PanelProps {
  value: string;
  /** Given, the panel stays mounted while it is hidden, so that nothing in it is lost. */
  hidden?: boolean;
  className?: string;
  children: ReactNode;
}

export const TabPanel = ({ value, hidden, className, children }: PanelProps) => (
  <Radix.Content
    value={value}
    tabIndex={-1}
    {...(hidden !== undefined && { forceMount: true, hidden })}
    className={classes('outline-0', className)}
  >
    {children}
  </Radix.Content>
);
