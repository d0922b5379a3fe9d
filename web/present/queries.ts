/*
 * Sends the requests of a presentation to the server, from preparing a file and starting on it to
 * ending it for everyone. Apart from `slidesUrl`, the functions hand method, path and body to
 * `apiRequest` and return its promise as it is, so failures are left to the caller. Starting takes
 * a file id and a page count; after that, calls name the presentation by its own id in the path.
 */
import type { PdfCopy } from '#shared/records/files.ts';
import type {
  Presentation,
  PresentationBeat,
  PresentationInvited,
  PresentationPeople,
  PresentationViewer,
} from '#shared/records/presentations.ts';
import type { PresentationInvite, PresentationState } from '#shared/rules/presentations.ts';
import { apiRequest } from '#web/foundation/api.ts';

/** Asked again until it is `ready`. */
export const prepareSlides = (fileId: string) =>
  apiRequest<PdfCopy>('POST', '/presentations/prepare', { fileId });

/**
 * Only builds the address; loading the file is up to whoever uses it.
 */
export const slidesUrl = (fileId: string): string => `/api/v1/presentations/file/${fileId}`;

export const startPresentation = (fileId: string, pages: number) =>
  apiRequest<Presentation>('POST', '/presentations', { fileId, pages });

export const readPresentation = (id: string) => apiRequest<Presentation>('GET', `/presentations/${id}`);

/**
 * The state is the body itself, with no object around it.
 */
export const saveState = (id: string, state: PresentationState) =>
  apiRequest('PUT', `/presentations/${id}/state`, state);

export const sendHeartbeat = (id: string, listeners: number) =>
  apiRequest<PresentationBeat>('POST', `/presentations/${id}/heartbeat`, { listeners });

/**
 * `patience` goes along only when it is given and not zero: spreading `undefined` or `0` adds no
 * key, so `readPeople(id, 0)` passes the options `{}`.
 */
export const readPeople = (id: string, patience?: number) =>
  apiRequest<PresentationPeople>('GET', `/presentations/${id}/people`, undefined, {
    ...(patience && { patience }),
  });

export const invite = (id: string, who: PresentationInvite) =>
  apiRequest<PresentationInvited>('POST', `/presentations/${id}/invite`, who);

export const nudge = (id: string, membershipId: string) =>
  apiRequest('POST', `/presentations/${id}/nudge`, { membershipId });

/** `identity`: in the room. */
export const letSpeak = (id: string, identity: string, allow: boolean) =>
  apiRequest('POST', `/presentations/${id}/speakers`, { identity, allow });

/** Whether everybody may speak. */
export const openMicrophones = (id: string, on: boolean) =>
  apiRequest('POST', `/presentations/${id}/open-mic`, { on });

export const endForEveryone = (id: string) => apiRequest('DELETE', `/presentations/${id}`);

/** The way in for members. */
export const becomeViewer = (id: string) =>
  apiRequest<PresentationViewer>('POST', `/presentations/${id}/viewer`);
