import type { ComponentType, SVGProps } from 'react';

export type LucideIcon = ComponentType<SVGProps<SVGSVGElement> & { readonly size?: number }>;

/** Drawn in lines, in the colour of the text around it. */
export const icon =
  (lines: string): LucideIcon =>
  ({ size = 24, ...attributes }) => (
    <svg
      aria-hidden
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={2}
      strokeLinecap="round"
      strokeLinejoin="round"
      {...attributes}
    >
      <path d={lines} />
    </svg>
  );
