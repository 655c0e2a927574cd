// Starts the outside clouds:  node local-cloud/main.ts [folder of a built app to serve]
import { Cloud, portsFrom } from './cloud.ts';

const ports = portsFrom(Number(process.env['PORT'] ?? 8100), Number(process.env['CLOUD_PORT'] ?? 8200));
const cloud = new Cloud(ports);
await cloud.start(process.argv[2]);
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => void cloud.stop().finally(() => process.exit(0)));
console.log(`The clouds answer at http://localhost:${ports.clouds}`);
