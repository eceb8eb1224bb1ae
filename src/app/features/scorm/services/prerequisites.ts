/**
 * Whether the condition under which an entry of a package opens is met. Such conditions are written in the little
 * language of the standard: JACKETS&(NUMBERS|~OLD), 2*{A,B,C}, TEST="failed". What can't be read holds nobody up.
 *
 * @param statusOf The status of an entry by its identifier; nothing when there is none.
 */
export function arePrerequisitesMet(condition: string, statusOf: (identifier: string) => string | undefined): boolean {
  const tokens = condition.match(/"[^"]*"|<>|[&|~()=*{},]|[^\s"&|~()=*{},<>]+/g) ?? [];
  if (!tokens.length) {
    return true;
  }
  const next = (wanted: string): boolean => tokens[0] === wanted && !!tokens.shift();

  const readAny = (): boolean => {
    let isMet = readAll();
    while (next('|')) {
      isMet = readAll() || isMet;
    }
    return isMet;
  };
  const readAll = (): boolean => {
    let isMet = readOne();
    while (next('&')) {
      isMet = readOne() && isMet;
    }
    return isMet;
  };
  const readOne = (): boolean => {
    if (next('~')) {
      return !readOne();
    }
    if (next('(')) {
      const isMet = readAny();
      next(')');
      return isMet;
    }
    const name = tokens.shift() ?? '';
    if (next('*')) {
      next('{');
      let count = 0;
      do {
        count += readAny() ? 1 : 0;
      } while (next(','));
      next('}');
      return count >= Number(name);
    }
    if (tokens[0] === '=' || tokens[0] === '<>') {
      const isSame = tokens.shift() === '=';
      return (fullStatus(tokens.shift() ?? '') === statusOf(name)) === isSame;
    }
    const status = statusOf(name);
    return status === undefined || status === 'completed' || status === 'passed';
  };
  return readAny();
}

const SHORT = new Map(
  ['passed', 'completed', 'failed', 'incomplete', 'browsed', 'not attempted'].map((status) => [status[0], status]),
);

/** Packages may write "p" for "passed". */
function fullStatus(text: string): string {
  const status = text.replaceAll('"', '').toLowerCase();
  return SHORT.get(status) ?? status;
}
