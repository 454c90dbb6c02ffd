import { isAmong, isOperationId } from '../../contracts/catalogue.js';
import type { Envelope } from '../../contracts/failure.js';
import { Refusal } from '../../contracts/operation.js';
import type { OperationInvoker } from '../../executions/service.js';
import { failureOf } from '../requests/failure-of.js';
import { type AgentInvokerServices, Asking, isCreator } from './asking.js';
import { carryOut } from './passing.js';
import { rules } from './rules.js';

/** Stands between running agents and the operations of the user. */
export const agentOperationInvoker =
  (services: AgentInvokerServices): OperationInvoker =>
  async (request, run, _callId, signal) => {
    const { operation } = request;
    if (!isOperationId(operation)) return (await services.invoke(request, signal)).envelope; // which says so
    try {
      return await answer(new Asking(services, operation, request, run, signal));
    } catch (error) {
      return failureOf(error, operation);
    }
  };

async function answer(asking: Asking): Promise<Envelope> {
  const others = (await isCreator(asking)) ? 'ordinary' : 'creator';
  for (const rule of rules) {
    if (rule.agents === others) continue;
    if (rule.on ? !isAmong(asking.operation, rule.on) : rule.except?.includes(asking.operation)) continue;
    if (rule.when && !(await rule.when(asking))) continue;
    if ('refuse' in rule) {
      const { code = 'AGENT_PROTECTED', refuse, fields = [] } = rule;
      throw new Refusal(code, refuse, typeof fields === 'function' ? fields(asking) : fields);
    }
    const envelope = await rule.answer(asking);
    if (envelope) return envelope;
  }
  return carryOut(asking);
}
