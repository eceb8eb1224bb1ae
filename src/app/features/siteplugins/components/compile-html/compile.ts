import '@angular/compiler';
import type { Type } from '@angular/core';
import { INSTRUCTIONS } from './instructions';
import { SCOPE } from './scope';

/** What the framework's compiler offers to the framework itself. */
interface CompilerFacade {
  createParseSourceSpan(kind: string, name: string, url: string): unknown;
  compileComponent(instructions: object, url: string, component: object): CompiledDefinition;
}

/** The framework keeps what it knows of a class in the class. */
type CompiledDefinition = Record<'directiveDefs' | 'pipeDefs' | 'schemas', unknown>;
type Defined = Partial<Record<'ɵcmp' | 'ɵdir' | 'ɵpipe', unknown>>;

const NAME = 'SitePluginContent';
const URL = 'ng:///site-plugin-content.html';

let count = 0;

const known = (...kinds: (keyof Defined)[]): unknown[] =>
  SCOPE.flatMap((type) => kinds.map((kind) => (type as Defined)[kind]).find(Boolean) ?? []);

/** Makes a class into a component with this template. */
export function compile<Live>(type: new () => Live, template: string): Type<Live> {
  const compiler = (globalThis as unknown as { ng: { ɵcompilerFacade: CompilerFacade } }).ng.ɵcompilerFacade;
  const definition = compiler.compileComponent(INSTRUCTIONS, URL, {
    name: NAME,
    type,
    // The framework tells components apart by their selectors.
    selector: `core-compiled[data-number="${++count}"]`,
    template,
    typeSourceSpan: compiler.createParseSourceSpan('Component', NAME, URL),
    isStandalone: true,
    hasDirectiveDependencies: true,
    // Changes are looked for at every turn, and styles reach it like everything else.
    ...{ changeDetection: 1, encapsulation: 2 },
    ...{
      declarations: [],
      styles: [],
      inputs: [],
      outputs: [],
      queries: [],
      viewQueries: [],
      host: {},
      propMetadata: {},
    },
    lifecycle: { usesOnChanges: false },
    ...{ preserveWhitespaces: false, legacyOptionalChaining: false, usesInheritance: false },
    ...{ exportAs: null, providers: null, viewProviders: null, hostDirectives: null, controlCreate: null },
  });
  definition.directiveDefs = known('ɵcmp', 'ɵdir');
  definition.pipeDefs = known('ɵpipe');
  // Elements that nobody knows are left as they are.
  definition.schemas = [{ name: 'custom-elements' }];
  return Object.assign(type, { ɵcmp: definition, ɵfac: () => new type() });
}
