import { ignoreErrors, timeoutPromise } from '../utils/utils/promises';

const holdsFormula = /\\\(|\\\[|\$\$/;

const delimiters = [
  { left: '$$', right: '$$', display: true },
  { left: '\\[', right: '\\]', display: true },
  { left: '\\(', right: '\\)', display: false },
];

/** Longer than this a text doesn't wait for the package. */
const MAX_WAIT_MS = 5000;

let styles: Promise<boolean> | undefined;

/** Sets the formulas of a text as in a printed book. The package for it is loaded when a text holds the first one. */
export async function typesetFormulas(container: Element): Promise<void> {
  if (!holdsFormula.test(container.textContent ?? '')) {
    return;
  }
  const loading = Promise.all([import('katex/contrib/auto-render'), (styles ??= loadStyles())]);
  const loaded = await ignoreErrors(timeoutPromise(loading, MAX_WAIT_MS));
  if (!loaded) {
    // Without a network: a formula as it was written is better than no text.
    return;
  }
  const [{ default: renderMathInElement }, styled] = loaded;
  renderMathInElement(container as HTMLElement, {
    delimiters,
    // Without its styles every formula would stand there twice.
    output: styled ? 'htmlAndMathml' : 'mathml',
    throwOnError: false,
    errorColor: 'currentcolor',
    strict: 'ignore',
    // In ems: nobody's formula covers the screen.
    maxSize: 30,
  });
}

function loadStyles(): Promise<boolean> {
  return new Promise((resolve) => {
    const link = document.createElement('link');
    link.rel = 'stylesheet';
    link.href = 'assets/katex/katex-swap.min.css';
    link.onload = () => resolve(true);
    link.onerror = () => {
      link.remove();
      // The network may be back at the next text.
      styles = undefined;
      resolve(false);
    };
    document.head.append(link);
  });
}
