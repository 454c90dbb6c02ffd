import type { ElementType, ReportElement } from '../../contracts/reports/elements/element.js';

/** What an element of this type shows. */
export type PropsOf<Type extends ElementType> = Extract<ReportElement, { type: Type }>['props'];
