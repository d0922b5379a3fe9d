/** Better names for files that are about to be sent. Halvo Qimo looks at their pictures, and the pages ask before they rename. */
import { now } from '#server/core/clock.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { shownPicture } from '#server/core/files/pictures.ts';
import { pathOf, type StoredFile } from '#server/core/files.ts';
import { route } from '#server/core/routes.ts';
import { needFiles } from '#server/domains/files/public/access.ts';
import { pictureOf } from '#server/domains/files/public/records.ts';
import { needQimo } from '#server/domains/qimo/public/access.ts';
import { askEngine } from '#server/domains/qimo/public/engine.ts';
import { engineTask } from '#server/domains/qimo/public/engine-task.ts';
import type { NameSuggestions } from '#shared/records/files.ts';
import { nameSuggestionsRule } from '#shared/rules/files.ts';
import {
  type PhotoNamesEngineInput,
  photoNamesEngineInputRule,
  photoNamesEngineReplyRule,
} from '#shared/rules/qimo-tasks.ts';
import { AI_JPEG_KINDS, AI_PICTURE_BUDGET, downloadName, kindFromName } from '#shared/vocabulary/files.ts';

/** 25 pictures of their largest size. */
const MOST_BYTES = 10 * 1024 * 1024 + 64 * 1024;
/** Of the pictures. What is full of detail, like gravel or leaves, takes too much at the first. */
const SIDES = [960, 640, 320];

type Photo = PhotoNamesEngineInput['photos'][number];

const naming = engineTask({
  name: 'file names',
  instructions: `You name files that somebody is about to send, so that whoever gets them knows at once what each one is.
"context" tells where they go and what is written there. Look at each picture. A name says what is in it in two to six words,
in the language of the context, without an ending such as .jpg, and no two are the same. Read numbers and dates from
documents only where they are clear. Leave a file out when its picture tells nothing.
Answer with {"names": [{"ref": "as given", "name": "the name"}]}.`,
  input: photoNamesEngineInputRule,
  reply: photoNamesEngineReplyRule,
  pictures: ({ photos }) => photos,
  sample: ({ context, photos }) => {
    const about =
      (context.subject ?? '').replace(/^(?:(?:re|fwd?|aw|wg):\s*)+/i, '') || context.place || 'Picture';
    const name = `${about.slice(0, 60)} ${now().slice(0, 10)}`;
    return {
      names: photos.map(({ ref }, index) => ({ ref, name: index === 0 ? name : `${name} (${index + 1})` })),
    };
  },
});

export const domain: Domain = {
  name: 'file-names',
  after: ['file-records', 'qimo'],
  routes: [
    route(
      'POST',
      '/files/name-suggestions',
      { can: 'everyone', body: nameSuggestionsRule, maxBytes: MOST_BYTES },
      async ({ member, body }): Promise<NameSuggestions> => {
        needQimo(member);
        needFiles(member, body.fileIds);
        const files = all<StoredFile>(sql`select * from files where id in ${anyOf(body.fileIds)}`);
        const given = new Map(body.pictures?.map(({ fileId, data }) => [fileId, data]));
        const photos: Photo[] = [];
        for (const file of files.toSorted(
          (a, b) => body.fileIds.indexOf(a.id) - body.fileIds.indexOf(b.id),
        )) {
          // One after the other, or they would take all the memory.
          const data = given.get(file.id) ?? (await smallJpeg(file));
          if (data) photos.push({ ref: file.id, name: file.name, mime: 'image/jpeg', data });
        }
        if (photos.length === 0) return { suggestions: [], sample: false };
        const { subject, place, text, where } = body.context;
        const context = { where, subject: subject || null, place: place || null, text: text || null };
        const { names, engine } = await askEngine(
          naming,
          { version: 1, context, photos },
          member.organizationId,
        );
        const suggestions = names.flatMap(({ ref, name }) => {
          const clean = asFileName(name);
          const photo = photos.find((one) => one.ref === ref);
          // With its ending: without one, pages would take the year of "Invoice 12.03.2026" for it.
          return clean && photo ? { fileId: ref, name: downloadName(clean, kindFromName(photo.name)) } : [];
        });
        return { suggestions, sample: engine.demo };
      },
    ),
  ],
};

/** Of photos. Pages make the pictures of everything else. */
async function smallJpeg(file: StoredFile): Promise<string | undefined> {
  if (!AI_JPEG_KINDS.includes(kindFromName(file.name))) return undefined;
  const shown = await pictureOf(file, 'view');
  if (!shown) return undefined;
  for (const side of SIDES) {
    // Most fit at once.
    const small = await shownPicture(pathOf(shown.id), side);
    if (small?.kind !== 'jpeg') return undefined;
    const data = Buffer.from(small.content).toString('base64');
    if (data.length <= AI_PICTURE_BUDGET) return data;
  }
  return undefined;
}

/** Without what some system cannot have in a name. */
const asFileName = (name: string): string =>
  name
    // oxlint-disable-next-line no-control-regex
    .replace(/[\\/:*?"<>|\u0000-\u001f\u007f]+/g, ' ')
    .replace(/\s+/g, ' ')
    .replace(/^[. ]+|[. ]+$/g, '');
