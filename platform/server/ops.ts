// Commands for the running platform: npx tsx platform/server/ops.ts suspend alice
import { resolve } from 'node:path';
import { COMMANDS } from './ops/commands';
import { findRunningServer, readOpsAccess } from './ops/opsRoute';

const [command = '', ...words] = process.argv.slice(2);

// Own names only, so an inherited one such as constructor is no command. Without any word, command
// is '' and the list is shown as well.
if (!Object.hasOwn(COMMANDS, command)) {
  const usage = Object.entries(COMMANDS).map(([name, entry]) => `  ${name} ${entry.usage}`);
  console.log(['Commands:', ...usage].join('\n'));
  process.exit(1);
}

const dataDir = resolve(process.env.DATA_DIR ?? 'data');
// The file with the address outlasts the server that wrote it, so the server itself is asked
// before a command is sent.
if (!(await findRunningServer(dataDir))) {
  console.error(`No platform is running on ${dataDir}`);
  process.exit(1);
}
const { url, key } = readOpsAccess(dataDir);
const response = await fetch(`${url}/ops`, {
  method: 'POST',
  headers: { token: key, 'content-type': 'application/json' },
  body: JSON.stringify({ command, words }),
});
const { errCode, errMsg } = (await response.json()) as { errCode: number; errMsg: string };
console.log(errCode === 0 ? 'Done' : errMsg);
process.exit(errCode === 0 ? 0 : 1);
