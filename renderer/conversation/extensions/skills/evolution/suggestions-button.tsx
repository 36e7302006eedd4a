import { useEffect } from "react";
import { Button } from "../../../../ui-kit/index.ts";
import { useOffers } from "../../../backend-access/index.ts";
import { suggestionCatalogue } from "./suggestions.ts";
import { openSkillSuggestions } from "./suggestions-dialog.tsx";
import { t } from "./texts.ts";

/** Is shown only in editions whose cloud makes suggestions. */
export function SuggestionsButton() {
  return useOffers("skillEvolution") ? <CountedButton /> : null;
}

function CountedButton() {
  const count = suggestionCatalogue.useCatalogue(({ suggestions }) => suggestions.length);
  useEffect(suggestionCatalogue.follow, []);
  return (
    <Button icon="idea" onClick={openSkillSuggestions}>
      {count > 0 ? t.counted({ n: count }) : t.short()}
    </Button>
  );
}
