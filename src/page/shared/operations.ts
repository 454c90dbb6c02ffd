/** What the page can ask of the host, and what comes back. Types alone: the schemas stay out of the page. */
export type { DataOf as Data, InputOf as Input, OfferedId as OperationId } from '../../contracts/families.js';
