/** What is remembered over restarts. */
export interface KeptFacts {
  recall<Value>(fact: string): Value | undefined;
  remember<Value>(fact: string, value: Value): Value;
}
