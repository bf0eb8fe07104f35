import type { GatewayProvider } from '#api/connector-gateway.ts';
import { getGatewayProvider, listGatewayProviders } from './gateway-client.ts';
import {
  gatewayProviderName,
  isGatewayProviderConnected,
  normalizeServiceName,
} from './gateway-provider.ts';

/** The service by its id, or else by a name that is written in another way. */
export async function findGatewayProvider(service: string): Promise<GatewayProvider | null> {
  const known = await getGatewayProvider(service).catch(() => undefined);
  return known ?? (await findGatewayProviderByName(service));
}

async function findGatewayProviderByName(name: string): Promise<GatewayProvider | null> {
  const lower = name.trim().toLowerCase();
  const spellings = ['_', '-', ''].map((between) => lower.replace(/\s+/g, between));
  const variants = [...new Set([name, ...spellings, lower])];
  const wanted = variants.map(normalizeServiceName);
  for (const query of variants) {
    const page = await listGatewayProviders({ query }).catch(() => null);
    if (!page) return null;
    const found =
      page.providers.find((provider) => isNamed(provider, wanted)) ??
      page.providers.find((provider) =>
        namesOf(provider).some((one) => one.toLowerCase().includes(lower)),
      );
    if (found) return found;
  }
  return null;
}

function namesOf(provider: GatewayProvider): string[] {
  return [provider.service, gatewayProviderName(provider)];
}

/** `normalized` by `normalizeServiceName`. */
function isNamed(provider: GatewayProvider, normalized: string[]): boolean {
  return namesOf(provider).some((name) => normalized.includes(normalizeServiceName(name)));
}

/** What most users look for, by its normalized names. */
const POPULAR = [
  ['slack'],
  ['notion'],
  ['gmail', 'googlegmail'],
  ['googledrive'],
  ['github'],
  ['googlecalendar'],
];

/** Up to six services that the user hasn't connected: popular ones, then the catalogue's first. */
export function recommendProviders(catalogue: GatewayProvider[]): GatewayProvider[] {
  const open = catalogue.filter((provider) => !isGatewayProviderConnected(provider));
  const popular = POPULAR.flatMap((names) => {
    const found = catalogue.find((provider) => isNamed(provider, names));
    return found && open.includes(found) ? found : [];
  });
  return [...new Set([...popular, ...open])].slice(0, POPULAR.length);
}
