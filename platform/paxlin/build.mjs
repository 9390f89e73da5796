// Bundles the library's module and puts the files that it reads beside it. Does nothing while all of it is up to date.
import { copyFileSync, existsSync, mkdirSync, readdirSync, renameSync, statSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const folder = dirname(fileURLToPath(import.meta.url));
const dist = join(folder, 'dist');
const stamp = join(dist, '.built');
const { resolve } = createRequire(import.meta.url);

const resources = {
  'paxlin_engine.wasm': resolve('@embedpdf/pdfium/pdfium.wasm'),
  'svg_renderer.wasm': resolve('@resvg/resvg-wasm/index_bg.wasm'),
  ...font('@embedpdf/fonts-latin', 'NotoSans-Regular.ttf'),
  ...font('@embedpdf/fonts-latin', 'NotoSans-Bold.ttf'),
  ...font('@embedpdf/fonts-arabic', 'NotoNaskhArabic-Regular.ttf'),
  ...font('@embedpdf/fonts-hebrew', 'NotoSansHebrew-Regular.ttf'),
  ...font('@embedpdf/fonts-jp', 'NotoSansJP-Regular.otf'),
  ...font('@embedpdf/fonts-kr', 'NotoSansKR-Regular.otf'),
  ...font('@embedpdf/fonts-sc', 'NotoSansHans-Regular.otf'),
  ...font(
    '@fontsource/noto-sans-devanagari',
    'noto-sans-devanagari-devanagari-400-normal.woff',
    'NotoSansDevanagari.woff',
  ),
  ...font('@fontsource/noto-sans-bengali', 'noto-sans-bengali-bengali-400-normal.woff', 'NotoSansBengali.woff'),
  ...font('@fontsource/noto-sans-tamil', 'noto-sans-tamil-tamil-400-normal.woff', 'NotoSansTamil.woff'),
  ...font('@fontsource/noto-sans-thai', 'noto-sans-thai-thai-400-normal.woff', 'NotoSansThai.woff'),
  ...font('@fontsource/unifontex', 'unifontex-latin-400-normal.woff', 'Unifont.woff'),
};

/** The packages name no path to their fonts, only their main file nearby.
 * @param {string} source
 * @param {string} file
 */
function font(source, file, name = file) {
  const main = dirname(resolve(source));
  const folder = source.startsWith('@embedpdf') ? join(main, '../fonts') : join(main, 'files');
  return { [`fonts/${name}`]: join(folder, file) };
}

const sources = readdirSync(join(folder, 'src'), { recursive: true, withFileTypes: true })
  .filter((entry) => entry.isFile() && !entry.name.endsWith('.spec.ts'))
  .map((entry) => join(entry.parentPath, entry.name));
const newest = Math.max(
  ...[...sources, join(folder, 'package.json'), fileURLToPath(import.meta.url)].map((file) => statSync(file).mtimeMs),
);
if (!existsSync(stamp) || statSync(stamp).mtimeMs < newest) {
  mkdirSync(join(dist, 'fonts'), { recursive: true });
  await inPlace('paxlin.es.js', (outfile) =>
    build({
      entryPoints: [join(folder, 'src/index.ts')],
      outfile,
      bundle: true,
      platform: 'node',
      format: 'esm',
      target: 'node20',
      logLevel: 'warning',
      // Some of the bundled packages load parts of Node.js in the old way.
      banner: {
        js: "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);",
      },
    }),
  );
  for (const [name, source] of Object.entries(resources)) await inPlace(name, (file) => copyFileSync(source, file));
  writeFileSync(stamp, '');
}

/** Others may read the package, or build it too, at the same moment: they see whole files only.
 * @param {string} name
 * @param {(file: string) => unknown} write
 */
async function inPlace(name, write) {
  const file = join(dist, name);
  const unfinished = `${file}.${process.pid}`;
  await write(unfinished);
  renameSync(unfinished, file);
}
