/**
 * The migrations of the database. Each runs once, in order, and the database counts how many have. Add new ones at the
 * end, and change none.
 */
export const MIGRATIONS: readonly string[] = [
  `
  CREATE TABLE sessions (token_hash TEXT PRIMARY KEY, expires_at INTEGER NOT NULL);

  CREATE TABLE models (position INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, record TEXT NOT NULL);
  CREATE TABLE provider_keys (account_ref TEXT PRIMARY KEY, encrypted BLOB NOT NULL);

  CREATE TABLE threads (id TEXT PRIMARY KEY, record TEXT NOT NULL);
  CREATE TABLE messages (
    position INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    thread_id TEXT NOT NULL REFERENCES threads ON DELETE CASCADE,
    is_streaming INTEGER NOT NULL,
    search_text TEXT NOT NULL,
    record TEXT NOT NULL
  );
  CREATE INDEX messages_of_thread ON messages (thread_id, position);
  CREATE INDEX streaming_messages ON messages (thread_id) WHERE is_streaming;

  CREATE TABLE transcripts (thread_id TEXT PRIMARY KEY REFERENCES threads ON DELETE CASCADE, record TEXT NOT NULL);
  CREATE TABLE waiting_messages (
    position INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    thread_id TEXT NOT NULL REFERENCES threads ON DELETE CASCADE,
    record TEXT NOT NULL
  );
  CREATE TABLE sends (
    thread_id TEXT NOT NULL REFERENCES threads ON DELETE CASCADE,
    idempotency_key TEXT NOT NULL,
    message_id TEXT NOT NULL,
    PRIMARY KEY (thread_id, idempotency_key)
  );
  `,
  `
  CREATE TABLE inputs (
    thread_id TEXT NOT NULL REFERENCES threads ON DELETE CASCADE,
    path TEXT NOT NULL,
    url TEXT NOT NULL,
    PRIMARY KEY (thread_id, path)
  );
  CREATE TABLE made_files (
    thread_id TEXT NOT NULL REFERENCES threads ON DELETE CASCADE,
    path TEXT NOT NULL,
    PRIMARY KEY (thread_id, path)
  );
  CREATE TABLE grants (thread_id TEXT REFERENCES threads ON DELETE CASCADE, deed TEXT NOT NULL, folder TEXT NOT NULL);
  `,
  // Existing permissions are deleted, since one could include a whole home folder and couldn't be revoked. The person
  // is asked again.
  `
  DROP TABLE grants;
  CREATE TABLE grants (
    id INTEGER PRIMARY KEY,
    thread_id TEXT REFERENCES threads ON DELETE CASCADE,
    deed TEXT NOT NULL,
    place TEXT NOT NULL,
    given_at INTEGER NOT NULL
  );
  `,
  "CREATE TABLE agents (position INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, record TEXT NOT NULL);",
  "CREATE TABLE preferences (name TEXT PRIMARY KEY, value TEXT NOT NULL);",
  `
  CREATE TABLE schedules (position INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, record TEXT NOT NULL);
  CREATE TABLE schedule_runs (
    position INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    schedule_id TEXT NOT NULL REFERENCES schedules (id) ON DELETE CASCADE,
    started_at INTEGER NOT NULL,
    is_running INTEGER NOT NULL,
    record TEXT NOT NULL
  );
  CREATE INDEX runs_of_schedule ON schedule_runs (schedule_id, position);
  `,
  `
  CREATE TABLE connectors (
    position INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    record TEXT NOT NULL,
    icon BLOB,
    icon_changed_at INTEGER
  );
  `,
  "CREATE TABLE workspaces (id TEXT PRIMARY KEY, path TEXT NOT NULL UNIQUE, used_at INTEGER NOT NULL);",
  "CREATE TABLE sites (id TEXT PRIMARY KEY, record TEXT NOT NULL, cover BLOB, cover_revision INTEGER);",
  `
  CREATE TABLE feedback (message_id TEXT PRIMARY KEY REFERENCES messages (id) ON DELETE CASCADE, record TEXT NOT NULL);
  `,
  `
  CREATE TABLE cleanups (
    id INTEGER PRIMARY KEY,
    title TEXT NOT NULL,
    deleted_at INTEGER NOT NULL,
    cleaned_at INTEGER NOT NULL
  );
  `,
  "ALTER TABLE made_files ADD COLUMN known_sha256 TEXT;",
  `
  CREATE TABLE known_documents (
    position INTEGER PRIMARY KEY,
    thread_id TEXT NOT NULL REFERENCES threads ON DELETE CASCADE,
    kind TEXT NOT NULL,
    path TEXT NOT NULL,
    known TEXT NOT NULL,
    UNIQUE (thread_id, path)
  );
  `,
  `
  CREATE TABLE working_copies (
    position INTEGER PRIMARY KEY,
    thread_id TEXT NOT NULL REFERENCES threads ON DELETE CASCADE,
    source TEXT NOT NULL,
    record TEXT NOT NULL,
    UNIQUE (thread_id, source)
  );
  `,
];
