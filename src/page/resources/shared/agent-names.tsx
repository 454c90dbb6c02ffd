import { useBrandName } from '../../shared/brand.js';
import { Names } from '../../shared/kit/names.js';

/** The name in the assistant's stored definition. People know it by that of the application. */
const ASSISTANT = 'Ask vopras';

export function AgentNames({ names }: { names: readonly string[] }) {
  const brand = useBrandName();
  return <Names names={names.map((name) => (name === ASSISTANT ? `Ask ${brand}` : name))} />;
}
