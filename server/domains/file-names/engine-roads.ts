/*
 * Drives the task 'file names' from an upload to the engine, for the tests of Halvo Qimo.
 */
import type { EngineRoads } from '#server/domains/qimo/public/testing.ts';
import type { FileInfo } from '#shared/records/files.ts';

export const engineRoads: EngineRoads = {
  'file names': {
    go: async ({ server, ann, order }) => {
      const answer = await server.fetch('/api/v1/files', {
        method: 'POST',
        headers: { authorization: `Bearer ${ann.token}`, 'x-ketto-request': '1', 'x-file-name': 'a.pdf' },
        body: new Uint8Array([1, 2, 3]),
      });
      // A PDF gets no picture from the server, so the request brings one along. Without it no
      // photo would be left, and the engine would not be asked.
      const { id: fileId } = (await answer.json()) as FileInfo;
      await ann.ask('POST', '/files/name-suggestions', {
        fileIds: [fileId],
        context: { where: 'email', subject: order },
        pictures: [{ fileId, data: 'cGljdHVyZQ==' }],
      });
    },
    worst: { names: [{ ref: 'p1', name: '../../etc/passwd' }] },
    changes: ['files', 'fileRecords'],
  },
};
