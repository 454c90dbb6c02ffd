import { connectorRequests } from './connector-requests.js';

/** The operation of the application that each tool for connected accounts stands for. */
export const connectorOperations = connectorRequests.map(({ name, operation }): [string, string] => [name, operation]);
