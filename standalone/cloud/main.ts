/*
 * Turns environment variables into the options of startCloud, after routeThroughProxy has
 * finished, and hands the close of the started service to endOnSignal. When onlyLoads returns
 * true, loading the module starts nothing.
 */
import { fileURLToPath } from 'node:url';
import { CLOUD_ENVIRONMENT, CLOUD_PORT, TEST_CONTROL } from '#api/cloud-environment.ts';
import { onlyLoads } from '#api/load-only.ts';
import { routeThroughProxy } from '#loopback/internet.ts';
import { endOnSignal } from '../http/service.ts';
import { startCloud } from './server.ts';

/** Runs the cloud service, from its environment to its end. */
async function main(env: NodeJS.ProcessEnv): Promise<void> {
  const folder = env[CLOUD_ENVIRONMENT.data];
  // An empty value counts as unset too. The error ends up in the catch below, which prints its
  // message and exits with code 1.
  if (!folder) throw new Error(`${CLOUD_ENVIRONMENT.data} is not set`);
  await routeThroughProxy();
  const cloud = await startCloud({
    folder,
    // The host accepts the connections itself and passes them on.
    port: process.connected ? null : Number(env[CLOUD_ENVIRONMENT.port] || CLOUD_PORT),
    address: env[CLOUD_ENVIRONMENT.address],
    pageFolder: fileURLToPath(new URL('../page/', import.meta.url)),
    origins: (env[CLOUD_ENVIRONMENT.pageOrigins] ?? '').split(/\s+/).filter(Boolean),
    controlled: env[TEST_CONTROL] === '1',
  });
  endOnSignal(cloud.close);
  console.log('Listening');
}

if (!onlyLoads()) {
  main(process.env).catch((error: Error) => {
    console.error(error.message);
    process.exit(1);
  });
}
