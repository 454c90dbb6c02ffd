import { attributeOf, type Tag, tagsOf } from './xml.js';

const MAX_LEVEL = 8;

export interface Level {
  start: number;
  format: string;
  /** Such as "%1.%2", with the numbers of the first level and of this one. */
  text: string;
  /** The paragraphs of this style stand here. */
  style: string;
  /** Here the numbers of other levels are told in figures, too, whatever their own format is. */
  isLegal: boolean;
}

export interface List {
  /** Lists with the same levels go on counting where another one has ended. */
  levels: Level[];
  /** Where the numbers begin anew instead, once. */
  readonly restarts: Map<number, number>;
}

/** What a paragraph says of its place in a list, or its style for it. */
export interface Place {
  list?: string;
  level?: number;
  style?: string;
  isDeleted?: boolean;
}

export const settingOf = (tag: Tag): string => attributeOf(tag, '\\w+:val') ?? '';

export function hearPlace(place: Place, tag: Tag): void {
  if (tag.name === 'numId') place.list = settingOf(tag);
  if (tag.name === 'ilvl') place.level = Number(settingOf(tag));
}

/** What styles say of lists, by the names that paragraphs use. */
export function stylesOf(xml: string): Map<string, Place> {
  const styles = new Map<string, Place>();
  let place: Place = {};
  for (const tag of tagsOf(xml)) {
    if (tag.name === 'style' && tag.kind === 'start') {
      place = {};
      styles.set(attributeOf(tag, '\\w+:styleId') ?? '', place);
    }
    if (tag.name === 'basedOn') place.style = settingOf(tag);
    hearPlace(place, tag);
  }
  return styles;
}

/** The lists of a document, by the numbers that paragraphs use. */
export function listsOf(xml: string): Map<string, List> {
  const kinds = new Map<string, Level[]>();
  /** Some kinds only say whose levels they have: that of a style. */
  const ofStyles = new Map<string, Level[]>();
  const borrowed = new Map<Level[], string>();
  const lists = new Map<string, List>();
  let levels: Level[] = [];
  let level = newLevel();
  let list: List = { levels, restarts: new Map() };
  let at = 0;
  for (const tag of tagsOf(xml)) {
    if (tag.kind === 'end') continue;
    const value = settingOf(tag);
    if (tag.name === 'lvl' || tag.name === 'lvlOverride')
      at = Math.min(Number(attributeOf(tag, '\\w+:ilvl')), MAX_LEVEL);
    switch (tag.name) {
      case 'abstractNum':
        levels = [];
        kinds.set(attributeOf(tag, '\\w+:abstractNumId') ?? '', levels);
        break;
      case 'styleLink':
        ofStyles.set(value, levels);
        break;
      case 'numStyleLink':
        borrowed.set(levels, value);
        break;
      case 'lvl':
        level = newLevel();
        levels[at] = level;
        break;
      case 'start':
        level.start = Number(value);
        break;
      case 'numFmt':
        level.format = value;
        break;
      case 'lvlText':
        level.text = value;
        break;
      case 'pStyle':
        level.style = value;
        break;
      case 'isLgl':
        level.isLegal = true;
        break;
      case 'num':
        levels = []; // what it says of levels is for itself
        list = { levels, restarts: new Map() };
        lists.set(attributeOf(tag, '\\w+:numId') ?? '', list);
        break;
      case 'abstractNumId':
        list.levels = kinds.get(value) ?? [];
        list.levels = ofStyles.get(borrowed.get(list.levels) ?? '') ?? list.levels;
        break;
      case 'startOverride':
        list.restarts.set(at, Number(value));
    }
  }
  return lists;
}

const newLevel = (): Level => ({ start: 0, format: 'decimal', text: '', style: '', isLegal: false });
