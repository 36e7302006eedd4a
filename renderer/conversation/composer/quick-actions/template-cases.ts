import { useEffect, useState } from "react";
import type { InspirationTemplate } from "../../../../shared/conversation/index.ts";
import { callBackend } from "../../backend-access/index.ts";

/** What can be begun with in a category. Undefined until that is known, and none where it can't be. */
export function useTemplateCases(category: string): readonly InspirationTemplate[] | undefined {
  const [cases, setCases] = useState<readonly InspirationTemplate[]>();
  useEffect(() => {
    const request = new AbortController();
    const { signal } = request;
    setCases(undefined);
    callBackend("inspirationTemplates", { query: { category } }, { signal }).then(
      ({ data }) => signal.aborted || setCases(data.templates),
      () => signal.aborted || setCases([]),
    );
    return () => request.abort();
  }, [category]);
  return cases;
}
