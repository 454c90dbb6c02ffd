import { Progress as Radix } from 'radix-ui';

interface Props {
  /** What is under way. The words beside the bar are up to the view. */
  label: string;
  /** From 0 to 1; nothing while nobody knows. */
  value?: number | undefined;
}

export const Progress = ({ label, value }: Props) => (
  <Radix.Root
    aria-label={label}
    value={value === undefined ? null : Math.round(value * 100)}
    className="h-1 w-full overflow-hidden rounded-full bg-fill-strong"
  >
    <Radix.Indicator
      className="block h-full origin-left rounded-full bg-accent forced-colors:bg-[Highlight] transition-transform duration-160 data-[state=indeterminate]:animate-pass motion-reduce:data-[state=indeterminate]:opacity-40"
      style={value === undefined ? undefined : { transform: `scaleX(${value})` }}
    />
  </Radix.Root>
);
