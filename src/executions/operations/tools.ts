import { BASIC_TOOLS } from '../../contracts/agents/agent-configuration.js';
import { tools } from '../../contracts/executions/tools.js';
import { serve } from '../../contracts/serve.js';
import { BASH, bashAvailability } from '../../formats/bash-availability.js';

export const toolHandlers = () =>
  serve(tools, {
    'tools.status': async () => {
      const { platform, available, reason } = await bashAvailability();
      return {
        platform,
        basic: [...BASIC_TOOLS],
        application: ['ruruvevev', 'write_output'],
        bash: {
          available,
          reason,
          executable: available ? BASH : null,
          confinement: available ? 'macOS Seatbelt' : null,
        },
      };
    },
  });
