import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../../core/testing/temporary-folder.ts';
import type { Connection, DatabaseRow } from '../connection.ts';
import { openConnection } from '../open-database.ts';
import { migrateTevuDatabase } from './migrate.ts';
import { BASELINE_SCHEMA_VERSION, LATEST_SCHEMA_VERSION, MIGRATIONS } from './registry.ts';

const TIME = '2026-01-01T00:00:00.000Z';

const upgrade = (connection: Connection, version = LATEST_SCHEMA_VERSION): void =>
  migrateTevuDatabase(connection, {
    appliedAt: TIME,
    defaultSpaceName: 'Home',
    migrations: MIGRATIONS.slice(0, version - BASELINE_SCHEMA_VERSION + 1),
  });

const databaseAt = async (version: number): Promise<Connection> => {
  const connection = openConnection(join(await temporaryFolder(), 'tevu.db'));
  onTestFinished(() => connection.close());
  upgrade(connection, version);
  return connection;
};

/** What SQLite knows about the schema, whatever the texts that made it look like. */
const structure = (connection: Connection): Record<string, unknown> => {
  const about = (pragma: string, name: unknown): DatabaseRow[] => connection.rows(`SELECT * FROM ${pragma}(?)`, String(name));
  const tables = connection.rows(`SELECT name FROM sqlite_schema WHERE type = 'table' ORDER BY name`).map(({ name }) => {
    const indexes = about('pragma_index_list', name).map((index) => ({
      unique: index.unique,
      origin: index.origin,
      name: index.origin === 'c' ? index.name : null,
      where: connection.row(
        `SELECT substr(sql, instr(sql, ' WHERE ')) AS text FROM sqlite_schema WHERE name = ?`,
        String(index.name),
      ),
      columns: about('pragma_index_xinfo', index.name),
    }));
    const byContent = indexes.map((index) => JSON.stringify(index)).sort();
    return [name, { columns: about('pragma_table_xinfo', name), references: about('pragma_foreign_key_list', name), byContent }];
  });
  const triggers = connection.rows(`SELECT name, sql FROM sqlite_schema WHERE type = 'trigger' ORDER BY name`);
  return { ...Object.fromEntries(tables), triggers };
};

const insert = (connection: Connection, table: string, ...rows: readonly Record<string, string | number | null>[]): void => {
  for (const row of rows) {
    const columns = Object.keys(row);
    connection.run(
      `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map((column) => `:${column}`).join(', ')})`,
      row,
    );
  }
};
const thread = (threadId: string, agentId = 'agent') => ({
  thread_id: threadId,
  agent_id: agentId,
  title: '',
  created_at: TIME,
  updated_at: TIME,
  last_event_sequence: 0,
});
const message = (messageId: string, ordinal: number, values: Record<string, string | null> = {}) => ({
  thread_id: 'thread',
  message_id: messageId,
  author: 'assistant',
  created_at: `2025-01-01T00:00:0${ordinal}.000Z`,
  ordinal,
  message_json: '{}',
  last_event_sequence: 0,
  ...values,
});
const event = (sequence: number, payload: unknown, values: Record<string, string> = {}) => ({
  sequence,
  event_id: String(sequence),
  command_id: `command-${sequence}`,
  aggregate_type: 'thread',
  aggregate_id: 'thread',
  event_type: 'conversation.updated',
  occurred_at: TIME,
  payload_json: JSON.stringify(payload),
  ...values,
});
const receipt = (sequence: number) => ({
  command_id: `command-${sequence}`,
  accepted_at: TIME,
  first_sequence: sequence,
  last_sequence: sequence,
  result_json: 'null',
});
const activity = (sequence: number, type = 'conversation.updated') => ({
  activity_id: String(sequence),
  thread_id: 'thread',
  activity_type: type,
  payload_json: 'null',
  created_at: TIME,
  last_event_sequence: sequence,
});
const column = (connection: Connection, sql: string): unknown[] => connection.rows(sql).map((row) => Object.values(row)[0]);

test('an upgraded database has the schema of a new one and keeps its messages', async () => {
  const old = await databaseAt(BASELINE_SCHEMA_VERSION);
  insert(old, 'projection_threads', thread('thread'));
  insert(old, 'projection_thread_messages', message('one', 1), message('two', 2));
  upgrade(old);
  expect(structure(old)).toEqual(structure(await databaseAt(LATEST_SCHEMA_VERSION)));
  expect(column(old, 'SELECT message_id FROM projection_thread_messages')).toEqual(['one', 'two']);
  expect(column(old, 'SELECT version FROM schema_migrations')).toEqual(MIGRATIONS.map(({ version }) => version));
});

test('steps that people have applied do not change: what must change is a new step', async () => {
  const released = JSON.stringify(structure(await databaseAt(56)));
  expect(createHash('sha256').update(released).digest('hex')).toBe(
    '75e20d3bc3da0ca0af68fe82a68c72540226658aa9d78465ff962e51da37b2f4',
  );
});

interface Step {
  readonly version: number;
  readonly name: string;
  readonly before: (connection: Connection) => void;
  readonly after: Readonly<Record<string, readonly unknown[]>>;
}

const BOT = 'bot-11111111-1111-4111-8111-111111111111';
const TAKEN = 'bot-22222222-2222-4222-8222-222222222222';
const agentIdOf = (bot: string) => bot.replace('bot-', 'agent-');

const steps: readonly Step[] = [
  {
    version: 12,
    name: 'reactions of bots become those of agents',
    before: (connection) => {
      const reaction = { agent_id: 'a', message_id: 'm', emoji: '+', updated_at: TIME, last_event_sequence: 0 };
      insert(connection, 'projection_reactions', { ...reaction, actor_kind: 'bot', actor_bot_id: 'b' });
      insert(connection, 'projection_reactions', { ...reaction, actor_kind: 'user', actor_bot_id: '' });
    },
    after: { 'SELECT actor_kind || actor_agent_id FROM projection_reactions': ['agentb', 'user'] },
  },
  {
    version: 13,
    name: 'generated agent ids change everywhere but in faces',
    before: (connection) => {
      const workspacePath = `C:\\Users\\person\\Tevu\\Bots\\${BOT}`;
      const agent = (id: string, values: object = {}) => ({
        agent_id: id,
        model: '',
        sort_order: 0,
        agent_json: JSON.stringify({ id, avatarSeed: id, ...values }),
        last_event_sequence: 0,
      });
      insert(connection, 'projection_agents', agent(BOT, { workspacePath }), agent(TAKEN), agent(agentIdOf(TAKEN)));
      insert(connection, 'projection_threads', thread('thread', BOT));
      const text = `${BOT} works in ${workspacePath}, not in C:\\Bots. ${TAKEN}`;
      insert(connection, 'projection_thread_messages', message('one', 1, { message_json: JSON.stringify({ text }) }));
    },
    after: {
      'SELECT agent_id FROM projection_threads': [agentIdOf(BOT)],
      'SELECT agent_json FROM projection_agents WHERE sort_order = 0 ORDER BY rowid LIMIT 1': [
        JSON.stringify({
          id: agentIdOf(BOT),
          avatarSeed: BOT,
          workspacePath: `C:\\Users\\person\\Tevu\\Agents\\${agentIdOf(BOT)}`,
        }),
      ],
      'SELECT agent_id FROM projection_agents ORDER BY rowid': [agentIdOf(BOT), TAKEN, agentIdOf(TAKEN)],
      "SELECT message_json ->> 'text' FROM projection_thread_messages": [
        `${agentIdOf(BOT)} works in C:\\Users\\person\\Tevu\\Agents\\${agentIdOf(BOT)}, not in C:\\Bots. ${TAKEN}`,
      ],
    },
  },
  {
    version: 19,
    name: 'memories go into prompts as far as they fit, the own ones first, and are found by searching',
    before: (connection) => {
      const memory = (id: string, length: number, origin: string) => ({
        memory_id: id,
        agent_id: 'agent',
        text: `${id} ${'x'.repeat(length)}`,
        normalized_text: id,
        origin,
        created_at: TIME,
        updated_at: TIME,
      });
      insert(
        connection,
        'projection_agent_memories',
        memory('automatic', 5000, 'automatic'),
        memory('manual', 5000, 'manual'),
        memory('small', 100, 'automatic'),
      );
    },
    after: {
      "SELECT memory_id FROM agent_memory_selections WHERE inclusion = 'essential' ORDER BY memory_id": ['manual', 'small'],
      "SELECT memory_id FROM agent_memory_selections WHERE inclusion = 'searchable'": ['automatic'],
      "SELECT rowid FROM agent_memory_search WHERE agent_memory_search MATCH 'small'": [3],
    },
  },
  {
    version: 24,
    name: 'of equal reconciliations in a row the last stays',
    before: (connection) => {
      const type = 'conversation.mailbox-reconciled';
      const reconciled = (sequence: number, count: number) => event(sequence, { count }, { event_type: type });
      insert(connection, 'projection_threads', thread('thread'));
      insert(connection, 'orchestration_events', reconciled(1, 5), reconciled(2, 5));
      insert(connection, 'orchestration_events', event(3, {}, { aggregate_id: 'another' }), reconciled(4, 5), event(5, {}));
      insert(connection, 'orchestration_events', reconciled(6, 5), reconciled(7, 6));
      insert(connection, 'orchestration_command_receipts', ...[1, 2, 4, 6].map(receipt));
      insert(connection, 'projection_thread_activities', ...[1, 2, 4].map((sequence) => activity(sequence, type)));
    },
    after: {
      'SELECT sequence FROM orchestration_events': [3, 4, 5, 6, 7],
      'SELECT last_sequence FROM orchestration_command_receipts': [4, 6],
      'SELECT last_event_sequence FROM projection_thread_activities': [4],
    },
  },
  {
    version: 29,
    name: 'saved servers make room for Computer Use',
    before: (connection) => {
      const names = ['Computer_Use', 'computer_use', 'computer_use_2', 'other'];
      const texts = ['transport', 'command', 'args_json', 'env_json', 'env_passthrough_json', 'working_directory', 'url'];
      const rest = Object.fromEntries([...texts, 'headers_json', 'created_at', 'updated_at'].map((name) => [name, '']));
      insert(
        connection,
        'projection_mcp_servers',
        ...names.map((name, position) => ({ ...rest, mcp_server_id: String(position), name, enabled: 1, position })),
      );
    },
    after: {
      'SELECT name FROM projection_mcp_servers ORDER BY position': [
        'computer_use_3',
        'computer_use_4',
        'computer_use_2',
        'other',
      ],
    },
  },
  {
    version: 40,
    name: 'messages get their place: turns stay together unless another answers between',
    before: (connection) => {
      const said = (id: string, ordinal: number, turn: string | null, author = 'assistant') =>
        message(id, ordinal, { turn_id: turn, author });
      insert(connection, 'projection_threads', thread('thread'));
      insert(
        connection,
        'projection_thread_messages',
        said('ask one', 1, 'one', 'user'),
        said('ask two', 2, 'two', 'user'),
        said('answer one', 3, 'one'),
        said('answer two', 4, 'two'),
        said('more of one', 5, 'one'),
        said('notice', 6, '', 'system'),
        said('steer one', 7, 'one', 'user'),
        said('end of one', 8, 'one'),
      );
    },
    after: {
      [`SELECT message_id FROM projection_thread_messages
        ORDER BY group_start, group_first, group_id, turn_rank, created_at, ordinal, message_id`]: [
        'ask one',
        'answer one',
        'ask two',
        'answer two',
        'more of one',
        'steer one',
        'end of one',
        'notice',
      ],
      "SELECT group_id FROM projection_thread_messages WHERE message_id IN ('notice', 'end of one') ORDER BY ordinal": [
        'message:notice',
        'turn:one:5',
      ],
    },
  },
  {
    version: 52,
    name: 'saved checks get their present kinds',
    before: (connection) => {
      const checks = [
        [{ kind: 'url', url: 'https://a.test', compare: 'status' }, { hash: '1' }],
        [{ kind: 'file', path: '/a' }, { hash: '1' }],
        [
          { kind: 'routine-runs', routineIds: ['r', 's'] },
          { kind: 'routine-runs', after: TIME },
        ],
        [{ kind: 'routine-runs', routineIds: ['r'] }, { kind: 'other' }],
        [{ kind: 'routine-runs', routineIds: [] }, { kind: 'other' }],
      ];
      for (const [index, [check, seen]] of checks.entries()) {
        const id = String(index);
        const routine = { agent_id: '', name: '', instruction: '', active: 1, timezone: '', last_event_sequence: 0 };
        insert(connection, 'projection_agent_routines', { ...routine, routine_id: id, created_at: TIME, updated_at: TIME });
        insert(connection, 'routine_checks', {
          routine_id: id,
          check_json: JSON.stringify(check),
          seen_json: JSON.stringify(seen),
          pending_run_id: 'run',
          created_at: TIME,
          updated_at: TIME,
        });
      }
    },
    after: {
      'SELECT check_json FROM routine_checks': [
        '{"kind":"url","url":"https://a.test","compare":"body"}',
        '{"kind":"path","path":"/a"}',
        '{"kind":"routine","routineId":"r","when":"any"}',
        '{"kind":"routine","routineId":"r","when":"any"}',
        '{"kind":"routine-runs","routineIds":[]}',
      ],
      'SELECT seen_json FROM routine_checks': [
        '{"hash":"1"}',
        null,
        `{"kind":"routine","after":"${TIME}"}`,
        null,
        '{"kind":"other"}',
      ],
      'SELECT pending_run_id FROM routine_checks': [null, null, null, null, 'run'],
    },
  },
  {
    version: 56,
    name: 'everything belongs to the default space, and orphans are noted down',
    before: (connection) => {
      insert(connection, 'projection_agents', {
        agent_id: 'agent',
        model: '',
        sort_order: 0,
        agent_json: '{}',
        last_event_sequence: 0,
      });
      insert(connection, 'projection_threads', thread('thread'), thread('orphan', 'gone'));
    },
    after: {
      'SELECT name FROM spaces': ['Home'],
      "SELECT kind || ' ' || resource_id FROM project_resource_ownership WHERE resource_id <> 'legacy' ORDER BY kind": [
        'agent agent',
        'thread thread',
      ],
      "SELECT count(*) FROM project_resource_ownership WHERE resource_id = 'legacy'": [4],
      "SELECT kind || ' ' || resource_id || ' ' || reason FROM project_resource_repairs": ['thread orphan missing-owner'],
    },
  },
];

test.each(steps)('version $version: $name', async ({ version, before, after }) => {
  const connection = await databaseAt(version - 1);
  before(connection);
  upgrade(connection, version);
  for (const [sql, values] of Object.entries(after)) expect(column(connection, sql), sql).toEqual(values);
});

test('version 8: a database of an older build keeps its newest state and counts as read', async () => {
  const connection = await databaseAt(BASELINE_SCHEMA_VERSION);
  connection.execute(`
    DELETE FROM schema_migrations;
    INSERT INTO schema_migrations VALUES (7, '');
    DROP TABLE projection_reactions;
    CREATE TABLE projection_reactions (agent_id TEXT, message_id TEXT, emoji TEXT, updated_at TEXT, last_event_sequence INTEGER);
    INSERT INTO projection_reactions VALUES ('a', 'm', '+', '', 0);
  `);
  insert(connection, 'projection_threads', thread('thread'), thread('empty'));
  insert(connection, 'projection_thread_messages', message('one', 1), message('two', 2));
  insert(connection, 'projection_turns', {
    turn_id: 'turn',
    thread_id: 'thread',
    provider_session_id: 'session',
    status: 'completed',
    last_event_sequence: 0,
  });
  const snapshot = (sequence: number) =>
    event(sequence, { snapshot: { messages: [] }, detail: { sequence }, recovery: { kept: 1 } });
  const mailbox = (sequence: number) => event(sequence, {}, { aggregate_type: 'mailbox', aggregate_id: 'mailbox' });
  insert(connection, 'orchestration_events', snapshot(1), event(2, {}), snapshot(3), snapshot(4), mailbox(5), mailbox(6));
  insert(connection, 'orchestration_command_receipts', ...[1, 2, 3, 4, 5, 6].map(receipt));
  insert(connection, 'projection_thread_activities', ...[1, 2, 3, 4].map((sequence) => activity(sequence)));
  upgrade(connection, BASELINE_SCHEMA_VERSION);
  const expected: Record<string, unknown[]> = {
    'SELECT through_message_id FROM projection_thread_read_baselines ORDER BY thread_id': [null, 'two'],
    'SELECT sequence FROM orchestration_events': [2, 4, 6],
    'SELECT last_event_sequence FROM projection_thread_activities ORDER BY 1': [2, 4],
    'SELECT payload_json FROM projection_thread_activities ORDER BY last_event_sequence': ['null', '{"sequence":4}'],
    "SELECT payload_json -> 'recovery' FROM orchestration_events WHERE sequence = 4": [
      '{"kept":1,"turnProviderSessionIds":{"turn":"session"}}',
    ],
    'SELECT result_json FROM orchestration_command_receipts': ['null', '{"revision":4}', 'null'],
    "SELECT actor_kind || ':' || actor_bot_id FROM projection_reactions": ['user:'],
  };
  for (const [sql, values] of Object.entries(expected)) expect(column(connection, sql), sql).toEqual(values);
});
