import { connectionRemoval } from '../../contracts/connections/removals.js';
import { serve } from '../../contracts/serve.js';
import { commitRemoval, inspectRemoval, type RemovalServices } from '../accounts/removals.js';
import { refusingInWords } from './answers.js';

export const removalHandlers = (services: RemovalServices) =>
  refusingInWords(
    serve(connectionRemoval, {
      'connections.removal.preview': (target) => inspectRemoval(services, target),
      'connections.removal.commit': (input) => commitRemoval(services, input),
    }),
  );
