// What the commands of this project share. Runs on any Node from 20 on, before anything is installed.
import { spawn } from 'node:child_process';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = join(dirname(fileURLToPath(import.meta.url)), '..', '..');

// The project brings the Node that its tools need; it lies in node_modules once that is installed.
export const environment = {
  ...process.env,
  PATH: `${join(root, 'node_modules', '.bin')}${delimiter}${process.env.PATH}`,
  NG_CLI_ANALYTICS: 'false',
};

const running = new Set();

/** Starts a program in the project's folder. It ends with this one. */
export function start(command, args, options = {}) {
  const child = spawn(command, args, { cwd: root, env: environment, stdio: 'inherit', ...options });
  running.add(child);
  child.on('close', () => running.delete(child));
  return child;
}

/** Runs a program to its end; answers its exit code. */
export function run(command, args, options) {
  return new Promise((resolve, reject) => {
    start(command, args, options)
      .on('error', reject)
      .on('close', (code) => resolve(code ?? 1));
  });
}

export function say(text) {
  console.log(`\x1b[1m> ${text}\x1b[0m`);
}

/** Ends the whole command with one sentence. */
export function fail(text) {
  console.error(`\x1b[31m${text}\x1b[0m`);
  stopAll();
  process.exit(1);
}

export function stopAll() {
  running.forEach((child) => child.kill('SIGTERM'));
}

/** Ctrl-C ends what was started, then this program, without a stack trace. */
export function endCleanly() {
  for (const signal of ['SIGINT', 'SIGTERM']) {
    process.once(signal, () => {
      stopAll();
      console.log('\nStopped.');
      process.exit(130);
    });
  }
}
