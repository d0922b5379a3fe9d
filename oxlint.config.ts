import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { type DummyRuleMap, defineConfig } from 'oxlint';

/** The features of the web application: every folder under `web/` that is none of these. */
const noFeature = ['foundation', 'shell', 'words'];
const features = foldersIn('web')
  .filter((name) => !noFeature.includes(name))
  .join('|');
/** The areas of the server. */
const areas = foldersIn('server/domains').join('|');

function foldersIn(room: string): string[] {
  return readdirSync(join(import.meta.dirname, room), { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => name);
}

/** `../` that climbs out of one's own room; other rooms are reached by their `#…` names. */
const otherRoomByPath = {
  regex: `^\\.\\./(\\.\\./)*(${features}|foundation|shell|web|server|src|packages)/`,
  message: 'Reach another room by its name: #web/…, #shared/… or #server/….',
};
const noServer = { regex: '^#server/', message: 'Pages talk to the server through requests only.' };
const noShell = {
  regex: '^#web/shell/',
  message: 'The shell stands on the features, never the other way round.',
};
const noFeatureInsides = {
  group: [...features.split('|').map((feature) => `#web/${feature}/**`), '!#web/*/public/**'],
  message: 'Use another feature through the files of its public/ folder only.',
};
const noFeatures = { regex: `^#web/(${features})/`, message: 'The foundation knows no features.' };
const noRulesAtStart = {
  regex: '^#shared/rules/',
  allowTypeImports: true,
  message: 'Request rules bring the validator with them: import them with import() where they are needed.',
};
const noPortals = {
  regex: '^react-dom$',
  importNames: ['createPortal'],
  message: 'Draw it with <BesidePage> of the kit.',
};

/** Ways around a helper, which forget what it thinks of. */
const notByHand = (message: string, object: string | undefined, ...properties: string[]) =>
  properties.map((property) => ({ ...(object && { object }), property, message }));
const inFormat = 'Put times and numbers into words with web/foundation/format.ts.';
const onPages = [
  ...notByHand(inFormat, 'Intl', 'DateTimeFormat', 'NumberFormat', 'RelativeTimeFormat', 'ListFormat'),
  ...notByHand(inFormat, undefined, 'toLocaleString', 'toLocaleDateString', 'toLocaleTimeString'),
];
const onServer = [
  ...notByHand('Take now() of server/core/clock.ts: tests move it.', 'Date', 'now'),
  ...notByHand('What can be set from outside stands in server/core/settings.ts.', 'process', 'env'),
];
const keptOnDevice = 'Take keptRecord, keptList or unsentStore: what they keep goes when somebody signs out.';

/** Folders of a feature that stand on each other: each uses those before it, never those after it. */
const layers = {
  chat: [
    'data',
    'links',
    'gifs',
    'reactions',
    'rows',
    'list',
    'scheduled',
    'channels',
    'sidebar',
    'message-dialogs',
    'find',
    'composer',
    'conversation',
  ],
  tickets: [
    'addresses',
    'reply',
    'holds',
    'messages',
    'status',
    'picking',
    'emails',
    'inbox',
    'panels',
    'ticket',
    'codes',
    'print',
    'saved-replies',
    'sorting',
  ],
};

const forFeatures = [otherRoomByPath, noServer, noShell, noFeatureInsides, noRulesAtStart, noPortals];

const restrict = (...patterns: object[]): DummyRuleMap => ({
  'no-restricted-imports': ['error', { patterns }],
});

export default defineConfig({
  plugins: ['typescript', 'react', 'unicorn', 'oxc', 'import', 'jsx-a11y', 'promise'],
  categories: { correctness: 'error', suspicious: 'error', perf: 'error' },
  options: { typeAware: true },
  ignorePatterns: ['dist', 'app/www'],
  rules: {
    'typescript/no-floating-promises': 'error',
    'typescript/no-misused-promises': 'error',
    'typescript/switch-exhaustiveness-check': 'error',
    'react/exhaustive-deps': 'error',
    'react/rules-of-hooks': 'error',
    'react/react-in-jsx-scope': 'off',
    // Parts of the kit let their caller draw: a menu its button and its items.
    'react/no-unstable-nested-components': ['error', { allowAsProps: true }],
    // Also finds states set after an await, which is how a page takes in an answer.
    'react/set-state-in-effect': 'off',
    'jsx-a11y/prefer-tag-over-role': 'off',
    'jsx-a11y/label-has-associated-control': ['error', { controlComponents: ['Switch'] }],
    // Dialogs of the kit put the focus where their content asks for it.
    'jsx-a11y/no-autofocus': ['error', { ignoreNonDOM: true }],
    'import/no-cycle': ['error', { ignoreTypes: false }],
    'import/no-unassigned-import': ['error', { allow: ['**/*.css'] }],
    // Answers, rows and stored texts are read as the type that their writer is checked against.
    'typescript/no-unsafe-type-assertion': 'off',
    'typescript/no-unnecessary-type-parameters': 'off',
    // no-base-to-string finds the objects that would print badly; the rest reads well in a template.
    'typescript/restrict-template-expressions': 'off',
    // Replies tell in a field of this name what their ticket becomes. It is a text, so awaiting them does no harm.
    'unicorn/no-thenable': 'off',
    // What is awaited in a loop here has to come one after the other.
    'no-await-in-loop': 'off',
    // Matters of taste that cost more attention than they save.
    'no-shadow': 'off',
    'oxc/no-map-spread': 'off',
    'unicorn/prefer-set-has': 'off',
    'unicorn/consistent-function-scoping': 'off',
    'no-restricted-imports': 'off',
  },
  overrides: [
    // Playwright hands a fixture on with a function named `use`, and reads what it needs from the pattern.
    {
      files: ['tests/**', 'scripts/help-pictures/**'],
      rules: { 'react/rules-of-hooks': 'off', 'no-empty-pattern': 'off' },
    },
    {
      files: ['packages/**'],
      rules: restrict(otherRoomByPath, noServer, {
        regex: '^#web/',
        message: 'Shared code knows neither pages nor server.',
      }),
    },
    {
      files: ['web/foundation/**'],
      rules: restrict(otherRoomByPath, noServer, noShell, noFeatures, noRulesAtStart),
    },
    { files: ['web/shell/**'], rules: restrict(otherRoomByPath, noServer, noRulesAtStart, noPortals) },
    {
      files: [`web/{${features.replaceAll('|', ',')}}/**`],
      rules: restrict(...forFeatures),
    },
    ...Object.entries(layers).flatMap(([feature, folders]) =>
      folders.slice(0, -1).map((folder, place) => ({
        files: [`web/${feature}/${folder}/**`],
        rules: restrict(...forFeatures, {
          regex: `^\\.\\./(\\.\\./)*(${folders.slice(place + 1).join('|')})/`,
          message: `web/${feature} is built in layers: ${folders.join(' ← ')}.`,
        }),
      })),
    ),
    {
      files: ['server/**'],
      rules: restrict(
        otherRoomByPath,
        { regex: '^#web/', message: 'The server knows no pages.' },
        {
          group: ['#server/domains/*/**', '!#server/domains/*/public/**'],
          message: 'Use another area through the files of its public/ folder only.',
        },
        {
          regex: `^(\\.\\./(\\.\\./)*|(\\.\\.?/)+domains/)(${areas})/`,
          message: 'Reach another area by its name: #server/domains/….',
        },
      ),
    },
    {
      files: ['web/**'],
      excludeFiles: ['web/foundation/{format.ts,device/**}', '**/*.test.*', '**/testing.*'],
      rules: {
        'no-restricted-properties': ['error', ...onPages],
        'no-restricted-globals': [
          'error',
          ...['localStorage', 'sessionStorage'].map((name) => ({ name, message: keptOnDevice })),
        ],
      },
    },
    {
      files: ['server/{domains,outside}/**'],
      excludeFiles: ['**/*.test.*'],
      rules: { 'no-restricted-properties': ['error', ...onServer] },
    },
    {
      files: ['src/**'],
      rules: restrict(otherRoomByPath, {
        regex: '^#(web|server)/',
        message: 'The desktop shell reaches pages over its bridge and the server through requests.',
      }),
    },
  ],
});
