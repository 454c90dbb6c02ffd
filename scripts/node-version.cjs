// Ends programs that this Node is too old for. They would stop all the same, at a line that tells nobody why.
const { engines } = require('../package.json');

const [major, minor] = process.versions.node.split('.').map(Number);
const isSupported = engines.node.split(' || ').some((range) => {
  const [least, leastMinor] = range.match(/\d+/g).map(Number);
  return major === least ? minor >= leastMinor : major > least && range.startsWith('>=');
});
if (!isSupported) {
  console.error(`Ulmira needs a newer Node than ${process.version}. Install one from nodejs.org, then start again.`);
  process.exit(1);
}
