// Draws the icons that the page imports, and no others, into our stand-in for the package that has 1,800 of them.
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';

const root = resolve(import.meta.dirname, '..');
const standIn = join(root, 'packages/stand-ins/lucide-react');

function importedNames() {
  const files = readdirSync(join(root, 'src/page'), { recursive: true }).filter((file) => /\.tsx?$/.test(file));
  const names = files.flatMap((file) => {
    const source = readFileSync(join(root, 'src/page', file), 'utf8');
    const imports = [...source.matchAll(/import (?:type )?\{([^}]*)\} from 'lucide-react'/g)];
    return imports.flatMap(([, list]) => list.split(',').map((name) => name.trim().replace(/ as .*/, '')));
  });
  return [...new Set(names)].filter((name) => /^[A-Z]/.test(name) && name !== 'LucideIcon').sort();
}

/** The whole package, fetched into a folder of its own. Drawings are modules that need nothing but each other. */
function fetchPackage(folder) {
  const { version } = JSON.parse(readFileSync(join(standIn, 'package.json'), 'utf8'));
  const options = { cwd: folder, stdio: 'inherit', shell: true };
  const { status } = spawnSync(`npm install --no-save --prefix . lucide-react@${version}`, options);
  if (status !== 0) throw new Error('The package cannot be fetched.');
  return join(folder, 'node_modules/lucide-react/dist/esm');
}

/** One line from all shapes. */
const shapes = {
  // A path may begin with "m", which counts from where the shape before it has ended.
  path: ({ d }) =>
    d.replace(/^m\s*(-?[\d.]+)[\s,]*(-?[\d.]+)\s*(?=([-\d.])?)/, (_, x, y, more) => `M${x} ${y}${more ? 'l' : ''}`),
  line: ({ x1, y1, x2, y2 }) => `M${x1} ${y1}L${x2} ${y2}`,
  polyline: ({ points }) => `M${points}`,
  polygon: ({ points }) => `M${points}Z`,
  circle: ({ cx, cy, r }) => shapes.ellipse({ cx, cy, rx: r, ry: r }),
  ellipse: ({ cx, cy, rx, ry }) => `M${cx - rx} ${cy}a${rx} ${ry} 0 1 0 ${2 * rx} 0a${rx} ${ry} 0 1 0 ${-2 * rx} 0Z`,
  rect({ x = 0, y = 0, width, height, rx = 0, ry = rx }) {
    const corner = (right, down) => (Number(rx) ? `a${rx} ${ry} 0 0 1 ${right * rx} ${down * ry}` : '');
    const [across, up] = [width - 2 * rx, height - 2 * ry];
    return `M${Number(x) + Number(rx)} ${y}h${across}${corner(1, 1)}v${up}${corner(-1, 1)}h${-across}${corner(-1, -1)}v${-up}${corner(1, -1)}Z`;
  },
};

const folder = mkdtempSync(join(tmpdir(), 'icons-'));
try {
  const place = fetchPackage(folder);
  const index = readFileSync(join(place, 'lucide-react.mjs'), 'utf8');
  const icons = [];
  for (const name of importedNames()) {
    const [, file] = index.match(new RegExp(`default as ${name}\\b[^}]*} from '(.*?)'`)) ?? [];
    if (!file) throw new Error(`There is no icon "${name}".`);
    const { __iconData: drawing } = await import(pathToFileURL(join(place, file)).href);
    const lines = drawing.node.map(([shape, attributes]) => shapes[shape](attributes)).join('');
    icons.push(`export const ${name} = icon('${lines}');\n`);
  }
  const head = "import { icon } from './icon.js';\n\nexport type { LucideIcon } from './icon.js';\n\n";
  writeFileSync(join(standIn, 'index.ts'), head + icons.join(''));
} finally {
  rmSync(folder, { recursive: true, force: true });
}
const biome = join(root, 'node_modules/@biomejs/biome/bin/biome');
spawnSync(process.execPath, [biome, 'check', '--write', standIn], { cwd: root, stdio: 'inherit' });
