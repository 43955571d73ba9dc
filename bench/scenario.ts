/** One sentence about speed that must hold. */
export interface Scenario {
  readonly name: string;
  /** A higher figure misses the target. */
  readonly limit: number;
  readonly unit: string;
  readonly run: () => Promise<number>;
}
