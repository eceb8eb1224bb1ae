interface Waiting {
  read(): unknown;
  resolve(value: unknown): void;
}

let waiting: Waiting[] = [];

/**
 * Reads something of the layout, together with all others who ask before the next frame, and gives it when all have
 * read. Whoever changes the page between two reads makes the browser lay it out twice; a list would do so in each row.
 */
export function measureTogether<Value>(read: () => Value): Promise<Value> {
  return new Promise<Value>((resolve) => {
    waiting.push({ read, resolve: resolve as (value: unknown) => void });
    if (waiting.length === 1) {
      // Before the browser paints. There are no frames while nobody sees the page.
      if (document.hidden) {
        setTimeout(readAll);
      } else {
        requestAnimationFrame(readAll);
      }
    }
  });
}

function readAll(): void {
  const current = waiting;
  waiting = [];
  const values = current.map(({ read }) => read());
  current.forEach(({ resolve }, index) => resolve(values[index]));
}
