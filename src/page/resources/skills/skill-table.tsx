/*
 * Lays out the skills as a table whose columns depend on the width of the window. useColumns
 * builds the column list and gives each column a cell component, which receives the desk and its
 * skill. Cells read changing state, such as the running test, from the desk themselves, so it need
 * not pass through the table. Opening a row, clicking the name and the first action button all
 * select the skill on the desk.
 */
import { Ellipsis, Trash2 } from 'lucide-react';
import { useMemo, useState } from 'react';
import { Badge } from '../../shared/kit/badge.js';
import { RowActions } from '../../shared/kit/row-actions.js';
import { Spinner } from '../../shared/kit/spinner.js';
import { Table } from '../../shared/kit/table.js';
import type { Column } from '../../shared/kit/table-head.js';
import { useMedia } from '../../shared/kit/use-media.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { boundCredential, type LibrarySkill, latestOf, methodOf, nameOf } from './library-skill.js';
import { RemoveSkill } from './remove-skill.js';
import { isAtWork, type SkillDesk } from './skill-desk.js';
import { CredentialChip, TestStatus } from './skill-status.js';

interface Props {
  desk: SkillDesk;
  skills: readonly LibrarySkill[];
}

/**
 * Kept outside the component so that the table gets the same function at each render.
 */
const idOf = ({ id }: LibrarySkill): string => id;

export function SkillTable({ desk, skills }: Props) {
  const selected = useStore(desk, (state) => state.selected);
  return (
    <div className="flex max-h-[min(60dvh,640px)] flex-col [--ground:var(--color-raised)]">
      <Table
        label={t('Custom skills')}
        columns={useColumns(desk)}
        rows={skills}
        keyOf={idOf}
        current={selected}
        onOpen={({ id }) => desk.select(id)}
        empty={<p className="p-3 text-ink-2">{t('No matching skills found.')}</p>}
      />
    </div>
  );
}

function useColumns(desk: SkillDesk): readonly Column<LibrarySkill>[] {
  // Not read inside the memo but listed among its dependencies: the labels made by t have to be
  // built again when the language changes.
  const locale = useUiLocale();
  // Below 900px there are two columns, from 900px four. At 1000px, for example, all four are
  // shown, with the actions still 88 wide; from 1080px they get 200.
  const isNarrow = useMedia('(width < 900px)');
  const hasWords = useMedia('(width >= 1080px)'); // beside the icons of the buttons
  return useMemo(() => {
    // Turns a cell component into the render function that a column wants. The component itself
    // remains the element type, so building the columns anew does not swap it for another one,
    // which would lose state such as an open removal dialog.
    const cellOf = (Cell: typeof NameCell) => (skill: LibrarySkill) => <Cell desk={desk} skill={skill} />;
    const skill = { id: 'skill', label: t('Skill') };
    const actions: Column<LibrarySkill> = {
      id: 'actions',
      label: t('Actions'),
      width: hasWords ? 200 : 88,
      align: 'end',
      cell: cellOf(ActionsCell),
    };
    // The narrow layout drops no content: WholeCell stacks name, status and purpose in the one
    // column that is left.
    if (isNarrow) return [{ ...skill, cell: cellOf(WholeCell) }, actions];
    return [
      { ...skill, cell: cellOf(NameCell) },
      { id: 'purpose', label: t('Purpose & Credential'), cell: cellOf(PurposeCell) },
      { id: 'status', label: t('Status & Test'), width: 140, cell: cellOf(StatusCell) },
      actions,
    ];
  }, [desk, locale, isNarrow, hasWords]);
}

interface CellProps {
  desk: SkillDesk;
  skill: LibrarySkill;
}

const NameCell = ({ desk, skill }: CellProps) => (
  <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
    <button
      type="button"
      onClick={() => desk.select(skill.id)}
      className="min-h-6 rounded-md text-left font-medium hover:underline"
    >
      {nameOf(skill)}
    </button>
    <Badge>{methodOf(skill)}</Badge>
  </div>
);

function PurposeCell({ desk, skill }: CellProps) {
  // Resolves the credential bound to the skill against the desk's present list, so the chip
  // follows changes made in the credential dialog.
  const credential = useStore(desk, ({ credentials }) => boundCredential(credentials, skill));
  // Undefined for a skill without a version; the paragraph and its title are then empty. The title
  // holds the full text, as the line itself is cut off.
  const description = latestOf(skill)?.description;
  return (
    <>
      <p title={description} className="truncate text-ink-2">
        {description}
      </p>
      <CredentialChip label={credential} />
    </>
  );
}

function StatusCell({ desk, skill }: CellProps) {
  // The desk holds the id of the skill under test, so only the matching row swaps its last result
  // for a spinner.
  const isTesting = useStore(desk, ({ testing }) => testing === skill.id);
  if (!isTesting) return <TestStatus status={skill.lastTest?.status ?? 'untested'} />;
  return (
    <span className="flex items-center gap-1.5 text-accent-ink">
      <Spinner />
      {t('Testing…')}
    </span>
  );
}

/** In a narrow window: everything about a skill, one below the other. */
const WholeCell = (props: CellProps) => (
  <div className="grid grid-cols-1 gap-1">
    <NameCell {...props} />
    <div>
      <StatusCell {...props} />
    </div>
    <div>
      <PurposeCell {...props} />
    </div>
  </div>
);

function ActionsCell({ desk, skill }: CellProps) {
  // Both buttons of every row are locked while the desk is at work, whichever skill the work
  // concerns.
  const disabled = useStore(desk, isAtWork);
  // Each row has its own flag, so the dialog opens for the skill of this row and is mounted only
  // while needed.
  const [isRemoving, setRemoving] = useState(false);
  const name = nameOf(skill);
  // The short label is the same in each row; name adds the skill, so that the buttons can be told
  // apart by their accessible names.
  const more = {
    label: t('More…'),
    name: `${t('More…')} ${name}`,
    icon: Ellipsis,
    disabled,
    run: () => desk.select(skill.id),
  };
  const remove = {
    label: t('Remove'),
    name: `${t('Remove')} ${name}`,
    icon: Trash2,
    disabled,
    run: () => setRemoving(true),
  };
  return (
    <>
      <RowActions name={name} buttons={[more, remove]} />
      {isRemoving && <RemoveSkill desk={desk} skill={skill} onClose={() => setRemoving(false)} />}
    </>
  );
}
