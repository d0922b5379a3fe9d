/** What libraries fetch as they need it comes out of their packages: to the built pages, and to those that one edits. */
import { cp, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Plugin } from 'vite';

const inPackage = (path: string) => join(import.meta.dirname, '../../node_modules', path);

type PackageData = {
  /** Below which address pages find it. */
  at: string;
  /** A folder of a package, and which parts of it are wanted; without a choice all. */
  folder: string;
  parts?: readonly string[];
  /** Files that are made of others. */
  made?: Readonly<Record<string, () => Promise<Buffer>>>;
};

const packageData = ({ at, folder, parts = [''], made = {} }: PackageData): Plugin => ({
  name: at,
  async writeBundle({ dir = '' }) {
    const out = join(dir, at);
    await Promise.all(
      parts.map((part) => cp(join(inPackage(folder), part), join(out, part), { recursive: true })),
    );
    await Promise.all(
      Object.entries(made).map(async ([name, make]) => writeFile(join(out, name), await make())),
    );
  },
  configureServer({ middlewares }) {
    middlewares.use(`/${at}`, ({ url = '' }, answer, next) => {
      const { pathname } = new URL(url, 'http://page');
      const file = made[pathname.slice(1)]?.() ?? readFile(join(inPackage(folder), pathname));
      file.then((content) => answer.end(content), next);
    });
  },
});

/** For the renderer of PDFs: fonts, character maps, decoders. */
export const pdfData = packageData({
  at: 'pdf-data',
  folder: 'pdfjs-dist',
  parts: ['wasm', 'standard_fonts', 'cmaps', 'iccs'],
});

/** For blurred backgrounds: what finds the person in a picture, and the model that it knows them by. */
export const blurData = packageData({
  at: 'blur-data',
  folder: '@mediapipe/tasks-vision/wasm',
  made: {
    // The model does not say itself what it takes and gives: a picture with values from 0 to 1, and a mask.
    'selfie.tflite': async () =>
      Buffer.concat([
        await readFile(join(import.meta.dirname, 'blur-model-head.bin')),
        await readFile(inPackage('@mediapipe/selfie_segmentation/selfie_segmentation.tflite')),
      ]),
  },
});
