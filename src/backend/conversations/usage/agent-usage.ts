import type { AnalyticsRange, AnalyticsReport, HostAnalytics, HostAnalyticsInput } from '@tevu/contracts/analytics';
import type { DatabaseRow } from '../../database/connection.ts';
import type { DatabaseCore } from '../../database/database-core.ts';
import { optionalNumberColumn, requiredStringColumn } from '../../database/rows.ts';
import { estimateUsageCost, type PricedUsage } from './cost-estimates.ts';
import { addTokens, NO_TOKENS, processedTokens, type TokenCounts, tokenCountsOf } from './token-counts.ts';
import { USAGE_SCHEMA_VERSION } from './usage-activity.ts';
import { usageReport } from './usage-report.ts';

interface ProviderTurn {
  readonly agentId: string;
  readonly sessionId: string;
  readonly turnId: string;
}

export interface ModelTokens {
  readonly provider: string;
  readonly model: string;
  readonly tokens: TokenCounts;
}

/** What agents use: the reports of the programs, with an estimated cost, and when turns and messages happened. */
export class AgentUsage {
  readonly #database: DatabaseCore;

  constructor(database: DatabaseCore) {
    this.#database = database;
  }

  /** When this computer began to count. */
  collectionStartedAt(): string {
    const row = this.#database.connection.row('SELECT applied_at FROM schema_migrations WHERE version = ?', USAGE_SCHEMA_VERSION);
    if (row === null) throw new Error('Analytics schema is unavailable.');
    return requiredStringColumn(row, 'applied_at');
  }

  startTurn(turn: ProviderTurn & { readonly provider: string; readonly model: string }): void {
    const { agentId, sessionId, turnId, provider, model } = turn;
    this.#database.connection.run(
      `INSERT OR IGNORE INTO agent_usage_activity
         (agent_id, activity_id, session_id, turn_id, provider, model, kind, occurred_at)
       VALUES (?, ?, ?, ?, ?, ?, 'turn', ?)`,
      agentId,
      turnActivityId(turn),
      sessionId,
      turnId,
      provider,
      model,
      new Date().toISOString(),
    );
  }

  /** The turn went on with another model. */
  reroute(turn: ProviderTurn, model: string): void {
    this.#database.connection.run(
      'UPDATE agent_usage_activity SET model = ? WHERE agent_id = ? AND activity_id = ?',
      model,
      turn.agentId,
      turnActivityId(turn),
    );
  }

  turnModel(turn: ProviderTurn): string | null {
    const row = this.#database.connection.row(
      'SELECT model FROM agent_usage_activity WHERE agent_id = ? AND activity_id = ?',
      turn.agentId,
      turnActivityId(turn),
    );
    return row && requiredStringColumn(row, 'model');
  }

  /** Keeps one report of a program, priced as far as its price is known. */
  recordUsage(report: ProviderTurn & PricedUsage): void {
    const { agentId, sessionId, turnId, provider, model, tokens, occurredAt = new Date().toISOString() } = report;
    const { cost, basis } = estimateUsageCost({ ...report, occurredAt });
    this.#database.connection.run(
      `INSERT INTO agent_usage_records
         (agent_id, session_id, turn_id, provider, model, tokens_json, estimated_cost_usd, cost_basis_json, occurred_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      agentId,
      sessionId,
      turnId,
      provider,
      model,
      JSON.stringify(tokens),
      cost,
      basis,
      occurredAt,
    );
  }

  /** One turn's tokens by model. `since` is a time shortly before the turn began: it keeps the read short. */
  readTurn(agentId: string, turnId: string, since: string): ModelTokens[] {
    const byModel = new Map<string, ModelTokens>();
    for (const row of this.#turnRecords(agentId, turnId, since)) {
      const provider = requiredStringColumn(row, 'provider');
      const model = requiredStringColumn(row, 'model');
      const key = `${provider}\n${model}`;
      byModel.set(key, { provider, model, tokens: addTokens(byModel.get(key)?.tokens ?? NO_TOKENS, tokenCountsOf(row)) });
    }
    return [...byModel.values()];
  }

  /** Null when the program reported nothing. The cost is null when a part of it is not known. */
  readTurnTotals(agentId: string, turnId: string, since: string): { tokens: number; costUsd: number | null } | null {
    const rows = this.#turnRecords(agentId, turnId, since);
    if (rows.length === 0) return null;
    const costs = rows.map((row) => optionalNumberColumn(row, 'estimated_cost_usd'));
    return {
      tokens: rows.reduce((sum, row) => sum + processedTokens(tokenCountsOf(row)), 0),
      costUsd: costs.reduce((sum, cost) => (sum === null || cost === null ? null : sum + cost), 0),
    };
  }

  read(request: AnalyticsRange & { readonly agentId: string }): AnalyticsReport & { agentId: string } {
    const { agents: _agents, providerDaily: _providerDaily, ...report } = this.readHost(request);
    return { ...report, agentId: request.agentId };
  }

  readHost(request: HostAnalyticsInput): HostAnalytics {
    return usageReport(this.#database.connection, request, this.collectionStartedAt());
  }

  #turnRecords(agentId: string, turnId: string, since: string): DatabaseRow[] {
    return this.#database.connection.rows(
      `SELECT provider, model, tokens_json, estimated_cost_usd FROM agent_usage_records
       WHERE agent_id = ? AND occurred_at >= ? AND turn_id = ? ORDER BY rowid`,
      agentId,
      since,
      turnId,
    );
  }
}

const turnActivityId = ({ sessionId, turnId }: ProviderTurn): string => `turn:${sessionId}:${turnId}`;
