/*
 * Sets the lint rules for the app's TypeScript and its templates, and above all guards which
 * folder may import from which. The list of rooms gives the order, border turns one room into a
 * set of forbidden import patterns, and borders ties these sets to the files of each room. The
 * patterns also keep heavy modules out of the first download. Each message tells the developer
 * what to use instead.
 */
import angular from 'angular-eslint';
import { defineConfig } from 'eslint/config';
import tseslint from 'typescript-eslint';

/**
 * The rooms of src/app, lowest first. Code may use its own room and those before it. Types may come from anywhere:
 * they leave no trace at run time and cannot break the order in which modules load.
 */
const rooms = ['device', 'singletons', 'classes', 'services', 'pipes', 'directives', 'components', 'core', 'features'];

/**
 * Builds the import rule for one room; extra patterns are added to the common ones. For
 * "components" the higher rooms are core and features, so the last pattern becomes
 * ^@/(core|features)(/|$) and "@/core/x" is an error there unless only types are imported.
 */
function border(room, ...more) {
  const index = rooms.indexOf(room);
  // Core may import from features although it stands before them. The pattern on feature folders
  // still holds it to what their index shows.
  const higher = rooms.slice(index + 1).filter((other) => !(room === 'core' && other === 'features'));
  const patterns = [
    {
      // Areas of these two rooms have folders of their own.
      group: [['core', 'features'].includes(room) ? '../../../*' : '../../*'],
      allowTypeImports: false,
      message: 'Leave your own folder through the alias: import from "@/room/file".',
    },
    {
      regex: '^@ionic/angular$',
      allowTypeImports: true,
      message:
        'This puts every Ionic component into the first download. Import from its own path: "@ionic/angular/ion-button".',
    },
    {
      regex: '^@ionic/angular/(alert|loading|modal|popover|toast|action-sheet)-controller$',
      allowTypeImports: true,
      message:
        'This adds to the first download. Use the companion of "@/singletons/platform", which loads it when needed.',
    },
    {
      regex: '^@ionic/angular/(common|ion-router-outlet|ion-back-button)$',
      allowTypeImports: true,
      message:
        'This brings the form fields into the first download. Use what "@/components/router-outlet" has, and the bar of "@/components/page-header".',
    },
    {
      regex: '^@/features/[^/]+/.+',
      allowTypeImports: false,
      message: 'Use only what the feature shows in its index.ts ("@/features/forum"), or meet in a registry.',
    },
    ...more,
  ];
  // For core and features nothing is left above, and a pattern made from an empty list would have
  // no room to name.
  if (higher.length) {
    patterns.push({
      regex: `^@/(${higher.join('|')})(/|$)`,
      allowTypeImports: true,
      message: `"${room}" lies below this room. Raise an event (CoreEvents), ask a registry, or use a companion of "@/singletons/companions".`,
    });
  }
  return { '@typescript-eslint/no-restricted-imports': ['error', { patterns }] };
}

/**
 * When several entries match a file, the later one replaces the options of a rule and doesn't add
 * to them. The entry for modules, handlers and routes therefore stands after those of the rooms
 * and builds the whole features border again with its two extra patterns. With only the extras,
 * these files would lose all the common ones.
 */
const borders = [
  ...rooms.map((room) => ({
    files: [`src/app/${room}/**/*.ts`],
    ignores: ['**/*.spec.ts'],
    rules: border(room),
  })),
  {
    files: ['*module', '*handlers', '*routes', 'handlers/*'].map((name) => `src/app/features/**/${name}.ts`),
    rules: border(
      'features',
      {
        regex: '^@/features/[^/]+$',
        allowTypeImports: true,
        message:
          'This file is part of the first download, and would bring all that the other feature shows. Registries that features share stand in core/; import() the rest when it is first asked for.',
      },
      {
        regex: '^@/core/courses/services/(course|courses|course-helper|courses-helper)$',
        allowTypeImports: true,
        message:
          'This file is part of the first download. import() the services of courses when they are first asked for.',
      },
    ),
  },
];

/**
 * Order counts here too: the borders come last, so no general entry can replace their import rule.
 * The first entry has nothing but ignores, which makes them hold for the whole run. Templates
 * written inside components are taken out by the processor and checked by the entry for HTML
 * files.
 */
export default defineConfig(
  { ignores: ['dist', '.angular', '.cache', 'node_modules', 'test-results', 'public'] },
  {
    files: ['**/*.ts'],
    extends: [tseslint.configs.recommended, angular.configs.tsRecommended],
    processor: angular.processInlineTemplates,
    rules: {
      '@typescript-eslint/no-explicit-any': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      '@typescript-eslint/explicit-member-accessibility': 'off',
      '@angular-eslint/component-selector': [
        'error',
        { type: 'element', prefix: ['core', 'addon', 'app', 'page'], style: 'kebab-case' },
      ],
      '@angular-eslint/directive-selector': 'off',
      '@angular-eslint/no-input-rename': 'off',
      '@angular-eslint/no-output-native': 'off',
      '@angular-eslint/no-output-on-prefix': 'off',
      'no-empty': ['error', { allowEmptyCatch: false }],
      eqeqeq: ['error', 'always'],
      'prefer-const': 'error',
    },
  },
  { files: ['**/*.html'], extends: [angular.configs.templateRecommended, angular.configs.templateAccessibility] },
  ...borders,
);
