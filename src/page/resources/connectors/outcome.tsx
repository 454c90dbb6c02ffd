import { Notice } from '../../shared/kit/notice.js';

/** How an action went, beside what began it. */
export const Outcome = ({ error, notice }: { error?: string; notice?: string | undefined }) => (
  <>
    {error && <Notice tone="bad">{error}</Notice>}
    {notice && <Notice tone="info">{notice}</Notice>}
  </>
);
