/*
 * Builds a PowerPoint file in memory as a zip of XML parts. The XML is gathered by path in one
 * record, while pictures are collected apart, by their data, as the slides ask for them. All
 * slides share one theme, one master and one blank layout. Parts refer to each other by
 * relationship ids, so an id written into a part must match the one in its `.rels` file.
 */
import { strToU8, zipSync } from 'fflate';
import type { Zippable } from 'fflate';
import { PROPERTIES } from '../conversion/office-properties';
import type { OfficeProperties } from '../conversion/office-properties';
import type { Area } from '../area';
import type { PackedPicture } from '../placed/figure-pictures';
import type { PackedPage } from '../placed/packed-page';
import { emu } from './slide-xml';

/**
 * `shapes` are finished XML and go into the slide unescaped, so whoever writes them must escape
 * text and use the prefixes of `NAMESPACES`.
 */
interface Slide {
  ground: PackedPage['ground'];
  /** What stays free of it at the sides, and above and below, in points. */
  margins: readonly [across: number, down: number];
  /** In points, below the other shapes. */
  pictures: PackedPage['pictures'];
  /** What stands on it: elements of the slide's tree of shapes. */
  shapes: readonly string[];
}

const XML = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
const DRAWING = 'http://schemas.openxmlformats.org/drawingml/2006/main';
const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';
const NAMESPACES = `xmlns:a="${DRAWING}" xmlns:r="${OFFICE}" xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"`;
const TYPE = 'application/vnd.openxmlformats-officedocument';

/**
 * A target is read relative to the folder of the part that owns the relations, hence the `../` in
 * most of them. `more` takes finished elements, put in as they stand.
 */
const relations = (entries: readonly (readonly [id: string, type: string, target: string])[], more = ''): string =>
  `${XML}<Relationships xmlns="${PACKAGE}/relationships">${entries
    .map(([id, type, target]) => `<Relationship Id="${id}" Type="${OFFICE}/${type}" Target="${target}"/>`)
    .join('')}${more}</Relationships>`;

/**
 * The group itself takes id 1, so shapes inside it must count from 2.
 */
const tree = (shapes: string): string =>
  '<p:spTree><p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr><a:xfrm>' +
  `<a:off x="0" y="0"/><a:ext cx="0" cy="0"/><a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/></a:xfrm></p:grpSpPr>${shapes}</p:spTree>`;

const solid = (color: string): string => `<a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`;

const background = (fill: string): string => `<p:bg><p:bgPr>${fill}<a:effectLst/></p:bgPr></p:bg>`;

/**
 * The format wants all twelve colors in this order. An entry such as `dk1:000000` becomes
 * `<a:dk1><a:srgbClr val="000000"/></a:dk1>`.
 */
const COLORS = [
  ...['dk1:000000', 'lt1:FFFFFF', 'dk2:44546A', 'lt2:E7E6E6', 'accent1:4472C4', 'accent2:ED7D31', 'accent3:A5A5A5'],
  ...['accent4:FFC000', 'accent5:5B9BD5', 'accent6:70AD47', 'hlink:0563C1', 'folHlink:954F72'],
]
  .map((entry) => entry.split(':'))
  .map(([name, value]) => `<a:${name}><a:srgbClr val="${value}"/></a:${name}>`)
  .join('');
const FONT = '<a:latin typeface="Arial"/><a:ea typeface=""/><a:cs typeface=""/>';
/**
 * `phClr` stands for the color of whatever shape uses the style.
 */
const PLAIN = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>';
const LINE = `<a:ln w="9525">${PLAIN}</a:ln>`;
const EFFECT = '<a:effectStyle><a:effectLst/></a:effectStyle>';
/** Programs insist on three of each. */
const FORMATS =
  `<a:fillStyleLst>${PLAIN.repeat(3)}</a:fillStyleLst><a:lnStyleLst>${LINE.repeat(3)}</a:lnStyleLst>` +
  `<a:effectStyleLst>${EFFECT.repeat(3)}</a:effectStyleLst><a:bgFillStyleLst>${PLAIN.repeat(3)}</a:bgFillStyleLst>`;

const THEME = `${XML}<a:theme xmlns:a="${DRAWING}" name="Document"><a:themeElements><a:clrScheme name="Document">${COLORS}</a:clrScheme><a:fontScheme name="Document"><a:majorFont>${FONT}</a:majorFont><a:minorFont>${FONT}</a:minorFont></a:fontScheme><a:fmtScheme name="Document">${FORMATS}</a:fmtScheme></a:themeElements></a:theme>`;
/**
 * Maps the color names that slides use to those of the theme: a shape asking for `bg1` gets `lt1`,
 * which is white.
 */
const COLOR_NAMES =
  'bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"';
/**
 * `rId1` is the layout in the master's relations below. Master and layout ids share one range from
 * 2147483648 upwards, so the layout's must differ from the master's in `presentation.xml`.
 */
const MASTER = `${XML}<p:sldMaster ${NAMESPACES}><p:cSld>${background(solid('FFFFFF'))}${tree('')}</p:cSld><p:clrMap ${COLOR_NAMES}/><p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/></p:sldLayoutIdLst></p:sldMaster>`;
const LAYOUT = `${XML}<p:sldLayout ${NAMESPACES} type="blank" preserve="1"><p:cSld name="Blank">${tree('')}</p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:sldLayout>`;

/** A PowerPoint file with these slides, all of one size in points. */
export function presentationFile(
  size: { width: number; height: number },
  slides: readonly Slide[],
  properties: OfficeProperties,
): Uint8Array {
  const files: Record<string, string> = {
    '_rels/.rels': relations([['rId1', 'officeDocument', 'ppt/presentation.xml']], PROPERTIES.relation),
    [PROPERTIES.path]: PROPERTIES.write(properties),
    'ppt/theme/theme1.xml': THEME,
    'ppt/slideMasters/slideMaster1.xml': MASTER,
    'ppt/slideMasters/_rels/slideMaster1.xml.rels': relations([
      ['rId1', 'slideLayout', '../slideLayouts/slideLayout1.xml'],
      ['rId2', 'theme', '../theme/theme1.xml'],
    ]),
    'ppt/slideLayouts/slideLayout1.xml': LAYOUT,
    'ppt/slideLayouts/_rels/slideLayout1.xml.rels': relations([
      ['rId1', 'slideMaster', '../slideMasters/slideMaster1.xml'],
    ]),
  };
  // Equal pictures have the same data.
  const names = new Map<Uint8Array, string>();
  // The map compares arrays by identity, not by content: only a picture sharing the same array is
  // stored once. Setting a known key leaves the size alone, so numbers stay without gaps: two
  // pictures and a repeat of the first give image1, image2, image1.
  const mediaOf = ({ type, data }: PackedPicture): string => {
    const name = names.get(data) ?? `image${names.size + 1}.${type}`;
    names.set(data, name);
    return `../media/${name}`;
  };
  slides.forEach(({ ground, margins, pictures, shapes }, i) => {
    const links: [string, string, string][] = [['rId1', 'slideLayout', '../slideLayouts/slideLayout1.xml']];
    let fill = 'color' in ground ? solid(ground.color) : '';
    if ('data' in ground) {
      // Shares are in thousandths of a percent: a margin of 48 points on a slide 960 wide is 0.05,
      // written as 5000.
      const [across, down] = [margins[0] / size.width, margins[1] / size.height].map((share) =>
        Math.round(share * 1e5),
      );
      const edges = `l="${across}" t="${down}" r="${across}" b="${down}"`;
      links.push(['rId2', 'image', mediaOf(ground)]);
      fill = `<a:blipFill dpi="0" rotWithShape="1"><a:blip r:embed="rId2"/><a:stretch><a:fillRect ${edges}/></a:stretch></a:blipFill>`;
    }
    // `rId2` is kept for the ground even where that is a plain color, so pictures start at `rId3`.
    // Their shape ids follow those of the shapes, which are expected to use 2 up to `shapes.length
    // + 1`: after four shapes the first picture gets 6.
    const cutOut = pictures.map((picture, at) => {
      links.push([`rId${at + 3}`, 'image', mediaOf(picture)]);
      return pictureXml(picture, shapes.length + at + 2, `rId${at + 3}`);
    });
    // The order in the tree is the order of drawing, so pictures come first and lie below the
    // shapes.
    files[`ppt/slides/slide${i + 1}.xml`] =
      `${XML}<p:sld ${NAMESPACES}><p:cSld>${background(fill)}${tree([...cutOut, ...shapes].join(''))}</p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:sld>`;
    files[`ppt/slides/_rels/slide${i + 1}.xml.rels`] = relations(links);
  });
  // Master and theme take the first two ids, so slide `i` is `rId${i + 3}`; the slide list below
  // has to count the same way.
  files['ppt/_rels/presentation.xml.rels'] = relations([
    ['rId1', 'slideMaster', 'slideMasters/slideMaster1.xml'],
    ['rId2', 'theme', 'theme/theme1.xml'],
    ...slides.map((_, i) => [`rId${i + 3}`, 'slide', `slides/slide${i + 1}.xml`] as const),
  ]);
  // Slide ids may not be lower than 256.
  const ids = slides.map((_, i) => `<p:sldId id="${256 + i}" r:id="rId${i + 3}"/>`).join('');
  // The size isn't checked here; `slideSizeOf` is what keeps one within PowerPoint's limits.
  const [width, height] = [size.width, size.height].map(emu);
  files['ppt/presentation.xml'] =
    `${XML}<p:presentation ${NAMESPACES}><p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst><p:sldIdLst>${ids}</p:sldIdLst><p:sldSz cx="${width}" cy="${height}"/><p:notesSz cx="6858000" cy="9144000"/></p:presentation>`;
  files['[Content_Types].xml'] = contentTypes(slides.length);
  const entries: Zippable = {};
  // Sorting puts `[Content_Types].xml` before `_rels` and `ppt`, as `[` comes before `_` and small
  // letters.
  for (const name of Object.keys(files).sort()) entries[name] = strToU8(files[name] ?? '');
  // Pictures are packed already.
  for (const [data, name] of names) entries[`ppt/media/${name}`] = [data, { level: 0 }];
  return zipSync(entries);
}

/**
 * The picture is stretched to fill its area exactly, whatever its own proportions. `link` must be
 * an id from the relations of the same slide.
 */
const pictureXml = ({ x0, y0, x1, y1 }: Area, id: number, link: string): string =>
  `<p:pic><p:nvPicPr><p:cNvPr id="${id}" name="Picture ${id}"/><p:cNvPicPr><a:picLocks noChangeAspect="1"/></p:cNvPicPr><p:nvPr/></p:nvPicPr>` +
  `<p:blipFill><a:blip r:embed="${link}"/><a:stretch><a:fillRect/></a:stretch></p:blipFill><p:spPr><a:xfrm><a:off x="${emu(x0)}" y="${emu(y0)}"/>` +
  `<a:ext cx="${emu(x1 - x0)}" cy="${emu(y1 - y0)}"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></p:spPr></p:pic>`;

/**
 * Each slide needs an entry of its own, numbered from 1 like its path; otherwise it would count as
 * plain XML by its extension. The theme is added apart because its type isn't a `presentationml`
 * one.
 */
function contentTypes(slideCount: number): string {
  const parts = [
    ['presentation', 'presentation.main'],
    ['slideMasters/slideMaster1', 'slideMaster'],
    ['slideLayouts/slideLayout1', 'slideLayout'],
    ...Array.from({ length: slideCount }, (_, i) => [`slides/slide${i + 1}`, 'slide']),
  ].map(([name, type]) => `<Override PartName="/ppt/${name}.xml" ContentType="${TYPE}.presentationml.${type}+xml"/>`);
  // Pictures get their type by extension alone, so another picture format would need its own
  // `Default` here.
  return (
    `${XML}<Types xmlns="${PACKAGE}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>` +
    '<Default Extension="xml" ContentType="application/xml"/><Default Extension="png" ContentType="image/png"/><Default Extension="jpg" ContentType="image/jpeg"/>' +
    `${parts.join('')}${PROPERTIES.contentType}<Override PartName="/ppt/theme/theme1.xml" ContentType="${TYPE}.theme+xml"/></Types>`
  );
}
