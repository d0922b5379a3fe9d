/** A reply as its customer reads it. What it says is in English wherever the person who wrote it did not say it. */
import type { TicketMessage } from '#shared/records/messages.ts';
import {
  appendSignature,
  escapeHtml,
  linesToHtml,
  type MailBody,
  replyParagraphs,
} from '#shared/vocabulary/signatures.ts';

/** The ticket's number keeps the conversation together where mail apps or people drop everything else that does. */
export function replySubject(subject: string, number?: number): string {
  const words = subject.trim().replace(/^(re:\s*)+/i, '');
  const mark = number === undefined || words.includes(`[#${number}]`) ? '' : `[#${number}] `;
  return `Re: ${mark}${words}`.trim();
}

type Reply = { text: string; signature: string; fileLink: TicketMessage['fileLink'] };

export function replyBody({ text, signature, fileLink }: Reply): MailBody {
  const signed = { text: signature, html: linesToHtml(signature) };
  if (!fileLink?.url) return appendSignature(text, signed);
  const { url, expiresAt } = fileLink;
  const date = new Intl.DateTimeFormat('en', { dateStyle: 'long' }).format(new Date(expiresAt));
  const note = `The link works until ${date}.`;
  const link = `<p><a href="${escapeHtml(url)}">Download the files</a><br>${note}</p>`;
  return appendSignature(
    `${text}\n\nDownload the files: ${url}\n${note}`,
    signed,
    `${replyParagraphs(text)}${link}`,
  );
}
