/**
 * How exactly a page has to be drawn, and from when on something is what it looks like. Lengths are in points, or where it
 * says so in sizes of the letters, which stay right when a page is larger or smaller.
 */
export const SHAPES = {
  /** What is thinner is a line, however it was drawn; the bars of a chart are thicker. */
  thickest: 2.5,
  /** Shorter lines are signs, such as a dash. */
  shortest: 4,
  /** Many programs draw a line in pieces, cell by cell, … */
  gap: 3,
  /** … and not all at one height. */
  sameLine: 1.5,
  /** So many dots of that size are one drawing, such as a QR code. */
  dot: 12,
  mostDots: 100,
  /** What such dots cover of the room around them, at least. */
  leastCovered: 0.2,
  /** A hostile page may have any number of lines beside each other, or of pieces in one. */
  lookBack: 200,
  mostSegments: 2000,
} as const;

export const CELLS = {
  /** More lines make a drawing, such as a map. */
  mostRules: 3000,
  /** Around the text of a cell, which may have lines of its own there. */
  padding: 6,
  /** How far a line may run into the room that a font claims above and below its letters. */
  overlap: 2,
  /** The share of a cell's side that a line takes, or of the cell that its ground does. */
  leastStroke: 0.6,
  leastGround: 0.6,
  /** A frame that is no higher than that, in sizes of its letters, marks words within their line. */
  tight: 2.2,
  /** By how much texts that line up may differ. */
  aligned: 2.5,
  /** The share of a page's height from which on a frame is around the page, not around a text. */
  pageFrame: 0.5,
} as const;

export const FIGURES = {
  /** Smaller things are signs of a list, or stand for a letter. */
  smallest: 11.5,
  smallestChart: 50,
  /** The parts of a drawing stand as close, and the turned names of a chart's axes; pictures touch if they are one. */
  chartGap: 15,
  pictureGap: 2,
  /** How far from a picture its frame may be drawn. */
  frameGap: 2,
  /** Fewer parts are a frame or a ground, and so many more one drawing, such as a map. */
  leastParts: 3,
  mostParts: 2000,
  /** A single slanted line strikes out what is empty in a table. */
  leastSides: 3,
  /** Of different lengths. */
  leastBars: 4,
  /** How much of a chart its curves take at least. */
  leastCurves: 0.2,
  /** Words on a figure: more are a text before a decorated ground. */
  longestLegend: 12,
} as const;

export const LINES = {
  /** Longer lines part what stands above and below them, or are there to write on. */
  shortest: 40,
} as const;

export const UNDERLINES = {
  /** From the foot of the letters downwards, in sizes of them. */
  highest: 0.02,
  lowest: 0.3,
  through: [-0.45, -0.15],
  /** How far it reaches beyond its words, in sizes of them. */
  room: 0.5,
  mostRules: 2000,
} as const;

/** The ground of marked words, in sizes of them: how high it is at most, and how far it reaches beyond them. */
export const MARKS = { highest: 1.7, room: 0.3, most: 2000 } as const;

export const TICK_BOXES = { smallest: 6.5, largest: 16, mostArcs: 13 } as const;

/** The white between two texts of a line, in sizes of a letter. */
export const WHITE = {
  /** Wider than the blanks of most fonts: enough where it goes down over many lines. */
  least: 0.4,
  gap: 0.5,
  /** So much wider than the blanks of its line, … */
  wider: 1.5,
  /** … which are narrower than that. */
  widestBlank: 0.9,
} as const;

/** What stands beside each other, in columns or in rows. */
export const PARTS = {
  /** In points: of the white beside a border, and how much two blocks at one height share of it. */
  border: 2,
  overlap: 4,
  /** Between the lines of a text beside a picture or above a table, in heights of them. */
  closeLines: 0.6,
  /** The share that begins together: at most of columns that run on, and at least in a table. */
  mostStep: 0.4,
  leastStep: 0.6,
  /** How far apart two lines of one height stand, in sizes of a letter. */
  sameBase: 0.25,
  /** So many lines that go on in the next one make a text; begins a line of it beside none, that counts more. */
  leastRunning: 3,
  runningWeight: 5,
  runningStarts: 2,
} as const;

/** Tables that only their texts show. */
export const TABLES = {
  leastLines: 3,
  /** Rows and columns together. */
  leastPlaces: 5,
  /** The share of lines in which a sentence goes on: more are a text, whatever its blanks look like. */
  mostRunning: 0.5,
  /** In words: more are a sentence, not the text of a narrow cell. */
  mostWords: 5,
} as const;

/**
 * What speaks for (or against) two texts below each other being one cell, and what a row costs. Found by trying, on some 370
 * tables whose drawn lines show the rows; most may be off by a third.
 */
export const ROWS = {
  /** If no column is filled, and for each cell that doesn't line up with the others of its row. */
  empty: 1.2,
  aside: 1.5,
  /** If it begins in the middle of a line above. */
  beside: 4,
  sameLine: 0.25,
  /** For any two texts; if the next word had no room above, begins small, goes on with a sentence, or looks different. */
  text: -4.5,
  full: 2,
  within: 1.2,
  sentence: 1.2,
  looks: -2,
  /** What the words count where white shows the rows. */
  byWords: { words: 1, white: 0.35 },
  /** For two amounts, for what stands below a label, and for two grounds. */
  amounts: -4,
  label: -3,
  ground: -8,
  /** For each letter size of white more than between the lines of a text, which stand as far apart at most. */
  white: -2.6,
  farthest: 1.5,
  widest: 1.5,
  /** Where white shows the rows: for lines that stand closer than that, and for each pair that doesn't. */
  close: 0.08,
  closeBond: 0.9,
  apart: 2.7,
  mostLines: 40,
  /** For each line more if all cells of a row have as many. */
  step: 2,
} as const;

/** What the lines of a table say for and against the side of a column; two lines need more than four. */
export const SIDES = {
  least: 3,
  /** For each end of a text there. */
  end: 2,
  /** For white between two texts, at most; in sizes of a letter, beyond a blank. */
  white: 1.5,
  blank: 0.3,
  /** Against it, for each text. */
  text: 1.75,
  /** How much less is said for a column between two sides. */
  column: 2.75,
  /** A table more has to be worth that. */
  table: 3,
  /** Against one table at both sides of white that is wider than usual, for each height of a line. */
  parting: 6,
  /** How exactly texts begin and end at one place, in points. */
  near: 1.5,
  /** The white between two texts is wider than blanks by that, and those of a justified line differ by less. */
  wider: 0.15,
  alike: 0.1,
  /** How far a sign stands from its text. */
  signed: 0.6,
  /** A longer table may be found in pieces. */
  mostLines: 120,
} as const;
