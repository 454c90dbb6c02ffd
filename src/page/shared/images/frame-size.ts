import type { CSSProperties } from 'react';
import type { ReportElement } from '../../../contracts/reports/elements/element.js';

export type ImageProps = Extract<ReportElement, { type: 'Image' }>['props'];

export interface Size {
  width: number;
  height: number;
}

const limits = {
  thumbnail: { width: '160px', height: '160px' },
  compact: { width: '320px', height: '240px' },
  standard: { width: '640px', height: '400px' },
  wide: { width: '100%', height: 'min(560px, 60vh)' },
} as const;

/** As much as an image of this size ever takes. */
export const widthOf = (size: ImageProps['size']): string => `min(100%, ${limits[size].width})`;

/** The frame keeps its ratio and never enlarges the image, whose own size is known once it is decoded. */
export function frameStyle({ size, aspectRatio }: Pick<ImageProps, 'size' | 'aspectRatio'>, own?: Size): CSSProperties {
  const isOwn = aspectRatio === 'auto';
  const [across = 4, down = 3] = isOwn ? (own ? [own.width, own.height] : []) : aspectRatio.split(':').map(Number);
  const widths = ['100%', limits[size].width, `${limits[size].height} * ${across} / ${down}`];
  if (isOwn && own) widths.push(`${own.width}px`);
  return { width: `max(1px, min(${widths.join(', ')}))`, aspectRatio: `${across} / ${down}` };
}
