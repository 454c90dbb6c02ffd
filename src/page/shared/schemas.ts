import { config } from 'zod';

// The page's policy lets nobody compile texts. The schema library would try at each start, and be reported for it.
config({ jitless: true });
