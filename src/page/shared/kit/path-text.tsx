/** A path on one line. Where it is too long, its folders are cut, and never the file. */
export function PathText({ path }: { path: string }) {
  const end = Math.max(0, path.lastIndexOf('/'));
  return (
    <span className="flex min-w-0">
      <span className="truncate">{path.slice(0, end)}</span>
      <span className="max-w-full shrink-0 truncate">{path.slice(end)}</span>
    </span>
  );
}
