// npm start: the app with its demo home. Plain Node 20 until everything is installed.
import { spawn } from 'node:child_process';
import { setUp, environment, root } from './setup.mjs';

await setUp();
const port = Number(process.env.PORT ?? 8100);
const cloudPort = Number(process.env.CLOUD_PORT ?? 8200);
const env = environment({ PORT: String(port), CLOUD_PORT: String(cloudPort) });

const children = [
  spawn('node', ['local-cloud/main.ts'], { cwd: root, env, stdio: 'inherit' }),
  spawn('node', ['node_modules/@angular/cli/bin/ng.js', 'serve', '--port', String(port)], { cwd: root, env, stdio: ['ignore', 'pipe', 'inherit'] }),
];
const stop = code => {
  for (const child of children) child.kill();
  process.exit(code ?? 0);
};
for (const child of children) child.on('exit', stop);
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => stop(0));

let isUp = false;
children[1].stdout.on('data', text => {
  process.stdout.write(text);
  if (isUp || !String(text).includes(`:${port}`)) return;
  isUp = true;
  console.log(`
  The app:      http://localhost:${port}
  Sign in as:   anna@example.com, password Demo1234  (or jonas@, kari@, olav@: see local-cloud/README.md)
  Panel code:   1234
  Phone view:   in the browser's developer tools, for example 390 x 844
`);
});
