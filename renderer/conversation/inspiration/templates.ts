import { useEffect, useMemo, useState } from "react";
import { type InspirationTemplate, type ProductType, routePath } from "../../../shared/conversation/index.ts";
import { compact, errorMessage, mapValues } from "../../../shared/index.ts";
import { callBackend } from "../backend-access/index.ts";

/** A filter for templates. Absent and empty fields have no effect. */
export interface GalleryFilter {
  readonly category?: string;
  readonly keyword?: string;
  readonly productType?: ProductType | "";
}

interface Found {
  readonly templates: readonly InspirationTemplate[];
  readonly total: number;
}

/** The results by filter, so that a list that was loaded before appears at once. */
const known = new Map<string, Found>();

/**
 * The templates that match a filter. The previous ones stay until the answer is there, and only the latest filter's
 * answer counts.
 */
export function useInspirationTemplates({ category = "", keyword = "", productType = "" }: GalleryFilter) {
  const query = useMemo(() => {
    const wanted = { category, keyword: keyword.trim(), productType };
    return compact(mapValues(wanted, (value) => value || undefined));
  }, [category, keyword, productType]);
  const key = routePath("inspirationTemplates", { query });
  const [found, setFound] = useState<Found | undefined>(() => known.get(key));
  const [error, setError] = useState<string>();
  const [isLoading, setLoading] = useState(true);
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt asks again
  useEffect(() => {
    let isWanted = true;
    setFound((before) => known.get(key) ?? before);
    setLoading(true);
    setError(undefined);
    callBackend("inspirationTemplates", { query })
      .then(
        ({ data }) => {
          known.set(key, data);
          if (isWanted) setFound(data);
        },
        (failure) => isWanted && setError(errorMessage(failure) || "Unknown error"),
      )
      .finally(() => isWanted && setLoading(false));
    return () => {
      isWanted = false;
    };
  }, [key, query, attempt]);
  return {
    templates: found?.templates ?? [],
    total: found?.total ?? 0,
    isLoading,
    error,
    refetch: () => setAttempt((count) => count + 1),
  };
}
