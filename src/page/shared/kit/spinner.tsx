import { LoaderCircle } from 'lucide-react';

/** Says nothing by itself: the word beside it does. */
export const Spinner = () => <LoaderCircle aria-hidden className="size-4 shrink-0 animate-turn" strokeWidth={1.75} />;
