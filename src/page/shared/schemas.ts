import { config } from 'zod';

// The page may compile no texts. The schema library would try all the same, and the browser reads the whole script again
// to say where.
config({ jitless: true });
