// The server under test in moneyRun.test.ts: a process of its own, so that it can be killed.
import { startPlatform } from '@platform/server/main';

const [dataDir = '', port = '0'] = process.argv.slice(2);
const { url } = await startPlatform({
  port: Number(port),
  dataDir,
  settings: { rateLimits: false, packetLifeMs: 1500, depositReviewMs: 0, withdrawReviewMs: 0 },
});
console.log(url);
