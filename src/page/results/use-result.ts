import { type RefObject, useMemo, useState } from 'react';
import { ask, type Bridge } from '../shared/bridge.js';
import { openOutput } from '../shared/open-output.js';
import { useAct } from '../shared/use-act.js';
import { kindOf, type ResultSource, summaryOf, titleOf } from './describe-result.js';
import { type PreviewOwner, savedOf, savePreview } from './save-preview.js';
import { useResultText } from './use-result-text.js';

interface Source extends ResultSource, PreviewOwner {
  api: Bridge;
}

/** What a card knows of its result, and what it can do with it. */
export function useResult(source: Source, card: RefObject<HTMLElement | null>) {
  const { api, output, preview } = source;
  const { text, isLoading, error: readError } = useResultText(api, source, card);
  const { busy, error, act } = useAct<'saving' | 'copying' | 'opening'>();
  const kind = kindOf(source);
  const title = useMemo(() => titleOf({ output, preview }, text), [output, preview, text]); // may be in a long report
  const summary = useMemo(() => (kind === 'markdown' || kind === 'plain' ? summaryOf(text) : ''), [kind, text]);
  const [saved, setSaved] = useState(() => preview && savedOf(preview, source));
  return {
    kind,
    title,
    summary,
    text,
    isLoading,
    /** Of the saved file. */
    receipt: output ?? saved,
    busy,
    error: error || readError,
    save: () => act('saving', async () => preview && setSaved(await savePreview(api, preview, source))),
    /** The user chooses where the copy goes. */
    saveAs: (path: string) => act('copying', async () => void (await ask(api, 'output.saveAs', { path }))),
    /** In its own program, unless the file has gone. */
    open: (path: string) =>
      act('opening', async () => {
        await ask(api, 'output.stat', { path });
        openOutput(path);
      }),
  };
}
export type Result = ReturnType<typeof useResult>;
