import { redactText, redactValue } from './logging/redaction.ts';

export { countSecretMarks } from './logging/marks.ts';
export { redactJsonStrings, redactOutputText, redactText, redactValue, redactValue as toLogValue } from './logging/redaction.ts';
export {
  followRegisteredSecrets,
  markRegisteredSecrets,
  registerSecretValue,
  registerSecretValues,
} from './logging/registered-secrets.ts';
export { maskStreamedText } from './logging/streamed-text.ts';
export { withoutHome } from './logging/without-home.ts';

export const LOG_LEVELS = ['trace', 'debug', 'info', 'warn', 'error'] as const;
export type LogLevel = (typeof LOG_LEVELS)[number];
type Log = (message: unknown, ...parameters: readonly unknown[]) => void;
export type Logger = Readonly<Record<LogLevel, Log>>;
export type LineSink = (line: string) => void;
export type LineTee = (prefix: string, line: string) => void;

const DEFAULT_LEVEL: LogLevel = 'info';
const MAX_PARAM_LENGTH = 8000;

const tees = new Set<LineTee>();
/** Hands every later line of every logger to the listener; answers how to stop it. */
export const addLineTee = (tee: LineTee): (() => void) => {
  tees.add(tee);
  return () => tees.delete(tee);
};

const tellTees: LineTee = (prefix, line) => {
  for (const tee of tees) {
    try {
      tee(prefix, line);
    } catch {
      // A line is already written, and whoever logs it has no part in what listens.
    }
  }
};

const resolveLogLevel = (name = ''): LogLevel => LOG_LEVELS.find((level) => level === name.trim().toLowerCase()) ?? DEFAULT_LEVEL;

const formatParam = (parameter: unknown): string => {
  const text =
    typeof parameter === 'string' ? redactText(parameter) : (JSON.stringify(redactValue(parameter)) ?? String(parameter));
  return text.length > MAX_PARAM_LENGTH ? `${text.slice(0, MAX_PARAM_LENGTH)}…` : text;
};

const formatLine = (level: LogLevel, prefix: string, message: unknown, parameters: readonly unknown[]): string => {
  const head = typeof message === 'string' ? redactText(message) : formatParam(message);
  const tail = parameters.map(formatParam).join(' ');
  const start = `${new Date().toISOString()} ${level.toUpperCase()} [${prefix}]`;
  return [start, head, tail].filter((part) => part !== '').join(' ');
};

const standardStreams = [process.stdout, process.stderr];
let outputGuarded = false;
/** The terminal that started the application may be closed: its end must not take the application along. */
const guardOutput = (): void => {
  if (outputGuarded) return;
  outputGuarded = true;
  for (const stream of standardStreams) stream.on('error', () => {});
};
const standardSink = (level: LogLevel): LineSink => {
  guardOutput();
  const stream = level === 'warn' || level === 'error' ? process.stderr : process.stdout;
  return (line) => stream.write(`${line}\n`);
};

/** A logger whose lines hold no secrets. The threshold is `TEVU_LOG_LEVEL`, read once, or the given level. */
export const createTevuLogger = (prefix: string, sink?: LineSink, level?: LogLevel): Logger => {
  const threshold = LOG_LEVELS.indexOf(level ?? resolveLogLevel(process.env.TEVU_LOG_LEVEL));
  const operation = (ownLevel: LogLevel, rank: number): Log => {
    if (rank < threshold) return () => {};
    const write = sink ?? standardSink(ownLevel);
    return (message, ...parameters) => {
      const line = formatLine(ownLevel, prefix, message, parameters);
      write(line);
      tellTees(prefix, line);
    };
  };
  return Object.fromEntries(LOG_LEVELS.map((name, rank) => [name, operation(name, rank)])) as Logger;
};
