import { spawn } from 'node:child_process';
import { mainLogPath } from '../start-up/main-log.ts';

const LIMIT_SECONDS = 10;

/** Watches process $1 for $2 seconds; one that only waits to be collected by its parent has ended. */
const WATCH = `
  tries=$(($2 * 5))
  while [ "$tries" -gt 0 ]; do
    case "$(ps -o stat= -p "$1" 2>/dev/null)" in Z*|'') exit;; esac
    sleep 0.2
    tries=$((tries - 1))
  done
  kill -9 "$1" 2>/dev/null || exit
  echo "$(date -u +%Y-%m-%dT%H:%M:%SZ) WARN [shut-down] The process did not exit and was ended. Open file requests: $4" >> "$3"
`;

/** A thread or a native library can keep a process from exiting, when no code of its own runs any more to notice. */
export const stopStuckExitAfterLimit = (logs: string): void => {
  if (process.platform === 'win32') return;
  process.once('exit', () => {
    const fileRequests = process.getActiveResourcesInfo().filter((name) => name.startsWith('FSReq')).length;
    const values = [process.pid, LIMIT_SECONDS, mainLogPath(logs), fileRequests].map(String);
    const watcher = spawn('/bin/sh', ['-c', WATCH, 'watch-exit', ...values], { detached: true, stdio: 'ignore' });
    watcher.on('error', () => {});
    watcher.unref();
  });
};
