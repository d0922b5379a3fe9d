/** What libraries fetch as they need it comes out of their packages: to the built pages, and to those that one edits. */
import { cp, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Plugin } from 'vite';

const inPackage = (path: string) => join(import.meta.dirname, '../../node_modules', path);

type PackageData = {
  /** Below which address pages find it. */
  at: string;
  /** A folder of a package, and which parts of it are wanted; without a choice all. */
  folder: string;
  parts?: readonly string[];
  /** A file that stands beside them, though no package has it. */
  added?: string;
};

const packageData = ({ at, folder, parts = [''], added = '' }: PackageData): Plugin => ({
  name: at,
  async writeBundle({ dir = '' }) {
    const out = join(dir, at);
    await Promise.all(
      parts.map((part) => cp(join(inPackage(folder), part), join(out, part), { recursive: true })),
    );
    if (added) await cp(added, join(out, basename(added)));
  },
  configureServer({ middlewares }) {
    middlewares.use(`/${at}`, ({ url = '' }, answer, next) => {
      const { pathname } = new URL(url, 'http://page');
      const isAdded = pathname === `/${basename(added)}`;
      readFile(isAdded ? added : join(inPackage(folder), pathname)).then(
        (content) => answer.end(content),
        next,
      );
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
  added: join(import.meta.dirname, 'blur-model/selfie.tflite'),
});
