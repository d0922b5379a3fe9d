/*
 * Walks made-up folder trees and checks which files come out, in which order, and what the note
 * counts. `entry` turns a plain object into the few members of a browser entry that the walk
 * touches, and a row of the table gives a tree, the expected names and the part of the note that
 * matters.
 */
import { expect, test } from 'vitest';
import { walkEntries } from './folder-walk.ts';

type Tree = { [name: string]: Tree | 'file' | 'unreadable' };

/** A dropped folder as the browser shows it: in stretches of two entries. */
function entry(name: string, content: Tree[string]): FileSystemEntry {
  if (content === 'file' || content === 'unreadable') {
    // An unreadable file answers through the second callback; the walk then skips it without
    // counting it.
    const read = (take: (file: File) => void, fail: () => void) =>
      content === 'file' ? take(new File([], name)) : fail();
    return { name, isDirectory: false, file: read } as unknown as FileSystemEntry;
  }
  const entries = Object.entries(content).map(([inside, tree]) => entry(inside, tree));
  // `splice` shortens the list itself, so the answer after the last entry is an empty array, which
  // ends the reading.
  const readEntries = (take: (some: FileSystemEntry[]) => void) => take(entries.splice(0, 2));
  return { name, isDirectory: true, createReader: () => ({ readEntries }) } as unknown as FileSystemEntry;
}

const many = (count: number) =>
  Object.fromEntries(Array.from({ length: count }, (_, number) => [`${number}.jpg`, 'file' as const]));

test.each<[string, Tree, string[], object]>([
  [
    'what nobody meant to send stays out',
    {
      Photos: {
        '1.jpg': 'file',
        '.DS_Store': 'file',
        'notes.xyz': 'file',
        __MACOSX: { '2.jpg': 'file' },
        more: { '3.JPG': 'file', '4.jpg': 'unreadable', '5.jpg': 'file' },
      },
    },
    ['1.jpg', '3.JPG', '5.jpg'],
    { leftOut: { hidden: 2, kind: 1 }, folders: 2, overLimit: 0 },
  ],
  [
    'what lies beside a folder is meant',
    { '.env': 'file', 'notes.xyz': 'file', Empty: {} },
    ['.env', 'notes.xyz'],
    { leftOut: { hidden: 0, kind: 0 }, folders: 1 },
  ],
  ['there is an end', { Photos: many(150) }, Object.keys(many(100)), { overLimit: 50 }],
])('%s', async (_, tree, names, note) => {
  const walked = await walkEntries(Object.entries(tree).map(([name, content]) => entry(name, content)));
  expect(walked.files.map(({ name }) => name)).toEqual(names);
  expect(walked.note).toMatchObject(note);
});
