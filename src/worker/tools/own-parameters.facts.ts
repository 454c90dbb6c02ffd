import { AgentOutputWriteSchema } from '../../contracts/outputs/agent-output-write.js';
import { RenderUiSchema } from '../../contracts/reports/render-ui.js';
import { OperationCall } from './operation-call.js';
import { parametersOf } from './write-output-arguments.js';

/** What a model is told of the arguments of the tools that all agents have: each worker would work it out at its start. */
export const operationParameters = parametersOf(OperationCall);
export const renderUiParameters = parametersOf(RenderUiSchema);
export const writeOutputParameters = parametersOf(AgentOutputWriteSchema);
