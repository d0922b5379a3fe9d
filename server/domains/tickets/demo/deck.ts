/** Slides of the demo company, as any program for presentations opens them. The second one is hidden, as people do. */
import { strToU8, zipSync } from 'fflate';

/**
 * A slide without isHidden is shown; the notes are for the speaker and stand apart from the lines.
 */
type Slide = { title: string; lines: readonly string[]; notes: string; isHidden?: true };

const SLIDES: readonly Slide[] = [
  {
    title: 'Before the first frost',
    lines: ['What we check this winter', 'Marlow & Finch, heating and plumbing'],
    notes: 'Say hello, and how long it takes: ten minutes.',
  },
  {
    title: 'Prices of last winter',
    lines: ['Boiler service: £105', 'Call-out at night: £160'],
    notes: 'Old prices. Only for us.',
    isHidden: true,
  },
  {
    title: 'Three things that break first',
    lines: [
      'Valves that nobody has turned since spring',
      'Pipes along outer walls',
      'Batteries of thermostats',
    ],
    notes: 'Pass the burst pipe round.',
  },
  {
    title: 'What everybody can do',
    lines: ['Turn each valve once', 'Bleed the radiators, top floor last', 'Know where the stopcock is'],
    notes: 'Ask who knows where theirs is. Wait for hands.',
  },
  {
    title: 'When to call us',
    lines: ['Pressure below 1 bar, twice in a week', 'A smell of gas: leave first, then call'],
    notes: 'Leave the number on the screen.',
  },
];

/**
 * The keys are the prefixes that the XML below uses, so renaming one means changing the markup
 * too.
 */
const NAMES = {
  office: 'urn:oasis:names:tc:opendocument:xmlns:office:1.0',
  style: 'urn:oasis:names:tc:opendocument:xmlns:style:1.0',
  text: 'urn:oasis:names:tc:opendocument:xmlns:text:1.0',
  draw: 'urn:oasis:names:tc:opendocument:xmlns:drawing:1.0',
  fo: 'urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0',
  svg: 'urn:oasis:names:tc:opendocument:xmlns:svg-compatible:1.0',
  presentation: 'urn:oasis:names:tc:opendocument:xmlns:presentation:1.0',
};
/**
 * Both documents declare the whole set on their root element, since a prefix that is not declared
 * makes XML unreadable.
 */
const names = Object.entries(NAMES)
  .map(([name, address]) => `xmlns:${name}="${address}"`)
  .join(' ');
/**
 * Stands in two places that have to agree: the mimetype entry and the root entry of the manifest.
 */
const TYPE = 'application/vnd.oasis.opendocument.presentation';

/**
 * The ampersand goes first. The other way round, < would become &lt; and then &amp;lt;, and
 * readers would see the code instead of the sign. Quotes stay as they are, so this is for text
 * between tags, not for attributes.
 */
const escaped = (words: string) => words.replaceAll('&', '&amp;').replaceAll('<', '&lt;');

/**
 * The name is what a frame refers to by its `style`; title and line are the two that exist.
 */
const textStyle = (name: string, size: number, colour: string, weight = 'normal') =>
  `<style:style style:name="${name}" style:family="text"><style:text-properties fo:font-family="Liberation Sans" fo:font-size="${size}pt" fo:color="${colour}" fo:font-weight="${weight}"/></style:style>`;

/**
 * Position and size are in centimetres from the top left corner. Each line is a paragraph, with an
 * empty one between two of them for space: three lines make five paragraphs. The text is escaped
 * here, so callers pass it plain.
 */
const frame = (
  x: number,
  y: number,
  width: number,
  height: number,
  style: string,
  lines: readonly string[],
) =>
  `<draw:frame draw:style-name="words" svg:x="${x}cm" svg:y="${y}cm" svg:width="${width}cm" svg:height="${height}cm"><draw:text-box>${lines
    .map((line) => `<text:p><text:span text:style-name="${style}">${escaped(line)}</text:span></text:p>`)
    .join('<text:p/>')}</draw:text-box></draw:frame>`;

/**
 * `place` is the index that map hands over and counts from 0, so the first slide is called Slide
 * 1. Hiding is done by the style of the page: hidden and shown must both exist in the content. The
 * frames fit a page of 28 by 15.75 cm: the lines start at 5.4, are 8 high and end at 13.4.
 */
const page = ({ title, lines, notes, isHidden }: Slide, place: number) =>
  `<draw:page draw:name="Slide ${place + 1}" draw:style-name="${isHidden ? 'hidden' : 'shown'}" draw:master-page-name="Plain">
    <draw:rect draw:style-name="band" svg:x="0cm" svg:y="0cm" svg:width="0.6cm" svg:height="15.75cm"/>
    ${frame(2.2, 1.8, 23, 2.4, 'title', [title])}
    ${frame(2.2, 5.4, 23, 8, 'line', lines)}
    <presentation:notes><draw:frame presentation:class="notes" svg:x="2cm" svg:y="14cm" svg:width="17cm" svg:height="12cm"><draw:text-box><text:p>${escaped(notes)}</text:p></draw:text-box></draw:frame></presentation:notes>
  </draw:page>`;

/** As an OpenDocument presentation. */
export async function winterDeck(): Promise<Uint8Array> {
  // The XML declaration has to be the very first thing in the document, so nothing may stand
  // before it, not even a space. The styles named here are those that the pages use by name.
  const content = `<?xml version="1.0" encoding="UTF-8"?>
    <office:document-content ${names} office:version="1.3"><office:automatic-styles>
      <style:style style:name="shown" style:family="drawing-page"/>
      <style:style style:name="hidden" style:family="drawing-page"><style:drawing-page-properties presentation:visibility="hidden"/></style:style>
      <style:style style:name="band" style:family="graphic"><style:graphic-properties draw:stroke="none" draw:fill="solid" draw:fill-color="#2f6f5e"/></style:style>
      <style:style style:name="words" style:family="graphic"><style:graphic-properties draw:stroke="none" draw:fill="none"/></style:style>
      ${textStyle('title', 40, '#1d2b28', 'bold')}${textStyle('line', 24, '#3d4b48')}
    </office:automatic-styles><office:body><office:presentation>${SLIDES.map(page).join('')}</office:presentation></office:body></office:document-content>`;
  // The page size belongs to the master page, which lives in this second document. Each slide asks
  // for it by the name Plain, and Plain asks for the layout wide, in the proportion 16 to 9.
  const styles = `<?xml version="1.0" encoding="UTF-8"?>
    <office:document-styles ${names} office:version="1.3"><office:automatic-styles>
      <style:page-layout style:name="wide"><style:page-layout-properties fo:page-width="28cm" fo:page-height="15.75cm" style:print-orientation="landscape"/></style:page-layout>
    </office:automatic-styles><office:master-styles><style:master-page style:name="Plain" style:page-layout-name="wide"/></office:master-styles></office:document-styles>`;
  const entry = (path: string, type: string) =>
    `<manifest:file-entry manifest:full-path="${path}" manifest:media-type="${type}"/>`;
  // Lists the parts of the package with their types. The path / stands for the package as a whole
  // and therefore has the type of a presentation.
  const manifest = `<?xml version="1.0" encoding="UTF-8"?>
    <manifest:manifest xmlns:manifest="urn:oasis:names:tc:opendocument:xmlns:manifest:1.0" manifest:version="1.3">
      ${entry('/', TYPE)}${entry('content.xml', 'text/xml')}${entry('styles.xml', 'text/xml')}
    </manifest:manifest>`;
  // The entries are written in the order of these keys, so moving them changes the file. Level 0
  // stores the type without compression, readable in the raw bytes; the others are compressed.
  return zipSync({
    // Programs know the file by its first bytes, so this comes first, and as it is.
    mimetype: [strToU8(TYPE), { level: 0 }],
    'content.xml': strToU8(content),
    'styles.xml': strToU8(styles),
    'META-INF/manifest.xml': strToU8(manifest),
  });
}
