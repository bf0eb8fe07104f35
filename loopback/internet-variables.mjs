const THIS_COMPUTER = ['localhost', '127.0.0.1', '::1'];

/**
 * Returns the environment for a program that may use the internet. It does so through the user's
 * proxy, which never gets requests to this computer, and trusts the system's certificate authorities:
 * companies and virus scanners have their own.
 * @param {NodeJS.ProcessEnv} inherited
 * @param {string | null} [proxy] Replaces the one in the environment.
 */
export function withInternet(inherited, proxy) {
  const env = { ...inherited };
  /** @param {string} name */
  const read = (name) => env[name.toLowerCase()] || env[name] || '';
  /**
   * Some programs know only one of the two names.
   * @param {string} name
   * @param {string} value
   */
  const write = (name, value) => {
    env[name] = value;
    env[name.toLowerCase()] = value;
  };

  let isForNode = true;
  for (const name of ['HTTP_PROXY', 'HTTPS_PROXY']) {
    const address = proxy || read(name);
    if (!address) continue;
    // Many people leave this out, but Node would end at once.
    const whole = address.includes('://') ? address : `http://${address}`;
    write(name, whole);
    isForNode &&= URL.canParse(whole) && /^https?:/i.test(whole);
  }
  const direct = read('NO_PROXY').split(/[\s,]+/);
  const isOff = direct.includes('*');
  write(
    'NO_PROXY',
    isOff ? '*' : [...new Set([...direct, ...THIS_COMPUTER])].filter(Boolean).join(),
  );

  // Node uses neither by itself, and version 20 not even with these.
  if (isForNode) env.NODE_USE_ENV_PROXY ??= '1';
  else delete env.NODE_USE_ENV_PROXY;
  env.NODE_USE_SYSTEM_CA ??= '1';
  return env;
}
