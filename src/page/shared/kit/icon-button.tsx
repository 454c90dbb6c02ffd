import type { LucideIcon } from 'lucide-react';
import { Button, type ButtonProps } from './button.js';
import { classes } from './classes.js';
import { Tooltip } from './tooltip.js';

interface Props extends Omit<ButtonProps, 'children' | 'aria-label' | 'title' | 'size'> {
  icon: LucideIcon;
  /** Its name for everybody: read out, and shown on hover and focus. */
  label: string;
}

export const IconButton = ({ label, className, ...rest }: Props) => (
  <Tooltip text={label}>
    <Button aria-label={label} className={classes('w-7 px-0', className)} {...rest} />
  </Tooltip>
);
