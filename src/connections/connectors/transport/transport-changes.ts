import type { ChangeSchema } from '../../../contracts/connections/changes.js';
import { ConnectionReadError, ConnectorContractError } from '../../errors.js';
import type { ChangeAdapter, ChangeDeclaration, Proposal, Receipt } from '../changes.js';
import { isSame, lookup, renderValue } from '../data-contract/templates.js';
import { operationOf } from './connector-calls.js';
import { requestUrl } from './http-request.js';
import type { TransportConnectors } from './transport-connectors.js';

/** Makes changes through the programs and web services that the user has described. */
export class TransportChanges implements ChangeAdapter {
  constructor(private readonly connectors: Pick<TransportConnectors, 'draft' | 'call' | 'verify'>) {}

  inspect({ connectionId, operation: id, parameters }: Proposal): ChangeDeclaration {
    const { definition, hash } = this.connectors.draft(connectionId);
    if (operationOf(definition, id, parameters).access !== 'write') throw new ConnectionReadError('forbidden');
    return { definitionHash: hash, capabilityId: 'connector.write' };
  }

  verifyIdentity({ connectionId, connectionRevision }: ChangeSchema, signal?: AbortSignal): Promise<void> {
    return this.connectors.verify(connectionId, connectionRevision, signal);
  }

  async execute(change: ChangeSchema, authorize: () => void, signal?: AbortSignal): Promise<Receipt> {
    const { connectionId, parameters } = change;
    const { definition } = this.connectors.draft(connectionId);
    const operation = operationOf(definition, change.operation, parameters);
    const { verify } = operation;
    if (!verify) throw new ConnectionReadError('forbidden');
    const account = { connectionId, definition, signal };
    const { value: result } = await this.connectors.call({ ...account, operation, parameters, authorize });
    await this.verifyIdentity(change, signal);
    authorize();

    const expected = (template: string) => renderValue(template, { parameters, result });
    const { parameters: declared = [] } = definition.operations.find(({ id }) => id === verify.operation) ?? {};
    const given = Object.entries(verify.parameters).map(([name, template]) => {
      const isText = declared.some((field) => field.name === name && field.type === 'string');
      return [name, isText ? String(expected(template)) : expected(template)];
    });
    const readBack = { parameters: Object.fromEntries(given) };
    const read = operationOf(definition, verify.operation, readBack.parameters);
    const readCall = { ...account, operation: read, ...readBack };
    const found = await this.connectors.call(readCall).catch((error) => {
      // After a deletion there is nothing to be read, which proves it.
      const isDeleted =
        operation.method === 'DELETE' && error instanceof ConnectionReadError && error.reason === 'gone';
      if (!isDeleted) throw error;
    });
    for (const [path, template] of Object.entries(found ? verify.equals : {})) {
      if (!isSame(lookup(found?.value, path), expected(template))) {
        throw new ConnectorContractError([`verification.${path}`]);
      }
    }
    await this.verifyIdentity(change, signal);
    authorize();
    return { url: found?.source ?? requestUrl(readCall).href };
  }
}
