import { isAmong, isOperationId } from '../../contracts/catalogue.js';
import type { Envelope } from '../../contracts/failure.js';
import { Refusal } from '../../contracts/operation.js';
import type { OperationInvoker } from '../../executions/service.js';
import { failureOf } from '../requests/failure-of.js';
import { withinAllowance } from './allowances.js';
import { type AgentInvokerServices, Asking } from './asking.js';
import { ladder } from './ladder.js';
import { administer, passOn } from './passing.js';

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
  const { operation } = asking;
  const administers = asking.contract?.shows !== 'accounts' && (await asking.isRunOf('create-agent'));
  for (const step of ladder) {
    const rung = typeof step === 'function' ? await step(asking, administers) : step;
    if (!rung || (administers && !rung.everyone)) continue;
    if (rung.on ? !isAmong(operation, rung.on) : rung.except?.includes(operation)) continue;
    if (rung.when && !(await rung.when(asking))) continue;
    if ('refuse' in rung) {
      const { code = 'AGENT_PROTECTED', refuse, fields = [] } = rung;
      // What it names can be long, and what is cut off nobody can ask the user about.
      const whole = code === 'AGENT_PROTECTED' ? { message: refuse } : undefined;
      throw new Refusal(code, refuse, typeof fields === 'function' ? fields(asking) : fields, whole);
    }
    const envelope = await rung.answer(asking);
    if (envelope) return envelope;
  }
  return withinAllowance(asking, () => (administers ? administer(asking) : passOn(asking)));
}
