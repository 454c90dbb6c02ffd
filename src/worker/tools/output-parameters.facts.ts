import { AgentOutputWriteSchema } from '../../contracts/outputs/agent-output-write.js';
import { RenderUiSchema } from '../../contracts/reports/render-ui.js';
import { parametersOf } from './write-output-arguments.js';

/** What a model is told of the arguments of both tools, which is long: each worker would work it out at its start. */
export const renderUiParameters = parametersOf(RenderUiSchema);
export const writeOutputParameters = parametersOf(AgentOutputWriteSchema);
