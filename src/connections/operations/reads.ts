import { connectionReads } from '../../contracts/connections/reads.js';
import { serve } from '../../contracts/serve.js';
import type { ConnectionResults } from '../connectors/results.js';
import { refusingInWords } from './answers.js';

/** For the user. Agents get the data of accounts through the user's approval, without these handlers. */
export const readHandlers = ({ connectionResults: results }: { readonly connectionResults: ConnectionResults }) =>
  refusingInWords(
    serve(connectionReads, {
      'connections.read': (input, { signal }) => results.read(input, signal),
      'connections.result': (input) => results.result(input),
    }),
  );
