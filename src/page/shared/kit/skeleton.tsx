interface Props {
  label: string;
  rows: number;
  /** Height of the rows to come. */
  rowClass?: string;
}

/** Stands where rows are being read. What comes quickly never makes it visible. */
export const Skeleton = ({ label, rows, rowClass = 'h-8' }: Props) => (
  <div role="status" className="grid animate-late gap-px">
    <span className="sr-only">{label}</span>
    {Array.from({ length: rows }, (_, row) => (
      <div key={row} className={`flex items-center ${rowClass}`}>
        <div className="h-3 w-full rounded-sm bg-fill" style={{ maxWidth: `${[62, 84, 48, 73][row % 4]}%` }} />
      </div>
    ))}
  </div>
);
