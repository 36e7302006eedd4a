import { useDistributionPolicy } from "../../backend-access/index.ts";

/** Whether this edition can put things online. */
export function useOffersShares(): boolean {
  return useDistributionPolicy(({ policy }) => policy.features.onlineShares);
}
