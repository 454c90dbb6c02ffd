import type PptxGenJS from 'pptxgenjs';
import { visualWidth } from '../../contracts/reports/diagnostics/warnings.js';
import { isRightToLeft } from '../../contracts/writing-direction.js';
import { eastAsianFont } from './look.js';

export const palette = {
  ink: '182438',
  navy: '28456B',
  muted: '526174',
  pale: 'F4F7FA',
  rule: 'D9E2EC',
  white: 'FFFFFF',
} as const;
export type Colour = keyof typeof palette;

/** In inches from the top left corner of the slide. */
export type Box = readonly [x: number, y: number, width: number, height: number];

export const placed = ([x, y, w, h]: Box) => ({ x, y, w, h });

const SLIDE_WIDTH = 13.333;

export interface TextLook {
  readonly size: number;
  readonly colour?: Colour;
  readonly bold?: boolean;
  readonly align?: 'left' | 'center' | 'right';
  readonly valign?: 'top' | 'middle';
}

/** What slides are drawn with. Later shapes lie on top. */
export class SlideCanvas {
  /** How far each text has to shrink to fit its box. */
  readonly scales: number[] = [];

  constructor(
    readonly slide: PptxGenJS.default.Slide,
    /** Left and right change places, for a slide in Arabic or Hebrew. */
    readonly isMirrored = false,
  ) {}

  placed([x, ...box]: Box) {
    return placed([this.isMirrored ? SLIDE_WIDTH - x - box[1] : x, ...box]);
  }

  /** Numbers and foreign words stand on the side of the others. */
  directionOf(text: string) {
    const rtlMode = isRightToLeft(text);
    return rtlMode || this.isMirrored ? ({ rtlMode, align: 'right' } as const) : {};
  }

  rectangle(box: Box, colour: Colour): void {
    const color = palette[colour];
    this.slide.addShape('rect', { ...this.placed(box), fill: { color }, line: { color, transparency: 100 } });
  }

  text(text: string, box: Box, { size, colour = 'ink', valign = 'middle', ...look }: TextLook): void {
    this.scales.push(fittingScale(text, box, size));
    this.slide.addText(text, {
      ...this.placed(box),
      ...this.directionOf(text),
      ...look,
      valign,
      fontSize: size,
      color: palette[colour],
      fontFace: eastAsianFont,
      lang: 'zh-TW',
      margin: 0,
      breakLine: false,
      fit: 'shrink',
    });
  }
}

const EM_PER_LINE = 1.33;

/** A Chinese character is one em wide and takes two columns. */
export function fittingScale(text: string, [, , width, height]: Box, size: number): number {
  const columns = visualWidth(text);
  for (let scale = 1; ; scale -= 0.05) {
    const em = (size * scale) / 72;
    const lines = Math.ceil(columns / Math.floor((2 * width) / em));
    if (lines * em * EM_PER_LINE <= height || scale < 0.3) return scale;
  }
}
