/** What may hold rules of its own. All else that a style sheet can have would reach the whole app, such as fonts. */
const GROUPS = [CSSMediaRule, CSSSupportsRule];

/**
 * The style sheet of a teacher, for nothing but what stands inside of elements with this selector. The browser reads it,
 * so that nothing is taken for a rule that isn't one.
 */
export function scopeStyles(css: string, prefix: string): string {
  const sheet = new CSSStyleSheet();
  try {
    sheet.replaceSync(css);
  } catch {
    return '';
  }
  return scopeRules(sheet.cssRules, prefix);
}

function scopeRules(rules: CSSRuleList, prefix: string): string {
  return Array.from(rules, (rule) => {
    if (rule instanceof CSSStyleRule) {
      return scopeRule(rule, prefix);
    }
    const group = GROUPS.some((kind) => rule instanceof kind) && (rule as CSSMediaRule | CSSSupportsRule);
    if (!group) {
      return '';
    }
    const kind = group instanceof CSSMediaRule ? 'media' : 'supports';
    return `@${kind} ${group.conditionText} {\n${scopeRules(group.cssRules, prefix)}}\n`;
  }).join('');
}

/** Without the rules inside of it: their selectors could begin anywhere on the page. */
function scopeRule({ selectorText, style }: CSSStyleRule, prefix: string): string {
  if (!/^(static|relative|absolute)?$/i.test(style.position)) {
    // It could lie over the screen around the entry: a variable may say so too.
    style.removeProperty('position');
  }
  const selectors = splitSelectors(selectorText).map((selector) => `${prefix} ${selector}`);
  return `${selectors.join(', ')} { ${style.cssText} }\n`;
}

/** At the commas between selectors, not at those inside of one. */
function splitSelectors(text: string): string[] {
  const parts: string[] = [];
  let depth = 0;
  let first = 0;
  for (const { 0: found, index } of text.matchAll(/\\.|"(?:\\.|[^"\\])*"|[()[\],]/gs)) {
    if ('(['.includes(found)) {
      depth++;
    } else if (')]'.includes(found)) {
      depth--;
    } else if (found === ',' && !depth) {
      parts.push(text.slice(first, index));
      first = index + 1;
    }
  }
  return [...parts, text.slice(first)].map((part) => part.trim());
}
