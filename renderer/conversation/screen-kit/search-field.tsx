import { IconButton, TextInput } from "../../ui-kit/index.ts";
import styles from "./search-field.module.css";
import { t } from "./texts.ts";

interface SearchFieldProps {
  readonly label: string;
  readonly placeholder?: string;
  readonly query: string;
  readonly onChange: (query: string) => void;
}

/** Filters what a screen lists. */
export function SearchField({ label, placeholder = label, query, onChange }: SearchFieldProps) {
  return (
    <div className={styles.search}>
      <TextInput icon="search" label={label} placeholder={placeholder} value={query} onValueChange={onChange} />
      {query && <IconButton icon="close" size="xs" label={t.clearSearch()} onClick={() => onChange("")} />}
    </div>
  );
}
