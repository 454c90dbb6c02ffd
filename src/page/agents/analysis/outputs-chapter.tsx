/*
 * Draws one card for each output that outputsOf finds in the record, under a title with their
 * number. An empty list gives a sentence instead. The card is a part looked up by name, so without
 * one the chapter still shows its title and count.
 */
import { useMemo } from 'react';
import type { Bridge } from '../../shared/bridge.js';
import { usePart } from '../../shared/parts.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import { Chapter } from './chapter.js';
import type { AnalysisState } from './evidence.js';
import { outputsOf } from './figures.js';
import { useSay } from './language.js';

interface Props {
  api: Bridge;
  record: NonNullable<AnalysisState['record']>;
}

/** The files that came out of it. */
export function OutputsChapter({ api, record }: Props) {
  const say = useSay();
  const navigation = useScreenNavigation();
  const OutputCard = usePart('OutputCard');
  const outputs = useMemo(() => outputsOf(record), [record]);
  // Stays undefined without navigation or when that cannot open a preview, and the cards then get
  // no onOpen. The optional sha is handed on with the path.
  const open = navigation?.canOpen('preview')
    ? (path: string, sha?: string) => navigation.open('preview', { path, sha })
    : undefined;
  return (
    <Chapter title={`${say('Outputs', '輸出檔案')} · ${outputs.length}`} open>
      {outputs.length === 0 && (
        <p className="text-ink-2">
          {say('No publication receipts recorded for this execution.', '此次執行沒有記錄輸出檔案。')}
        </p>
      )}
      {OutputCard &&
        outputs.map((output) => (
          <OutputCard
            key={output.path}
            api={api}
            output={output}
            partial={record.outcome.status !== 'succeeded'}
            onOpen={open}
          />
        ))}
    </Chapter>
  );
}
