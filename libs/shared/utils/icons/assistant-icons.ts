/*
 * Holds four pictures for the assistant in two forms. Three are IconDefinitions, whose SVG text
 * still has to pass through faToSvgIcon, while the last is already an SvgIcon and so gets no added
 * space above and below.
 */
import clock from '@phosphor-icons/core/assets/bold/clock-bold.svg' with { loader: 'text' };
import type { IconDefinition, SvgIcon } from './svg-icon';

/** The assistant's mark: a speech bubble with a sparkle. */
export const OSTREL_ASSISTANT_ICON: IconDefinition = {
  name: 'regular-message-sparkle',
  weight: 'outline',
  svg: '<svg viewBox="0 0 640 512"><path d="M528 232V80a80 80 0 0 0-80-80H96A80 80 0 0 0 16 80v224a80 80 0 0 0 80 80h16v96a24 24 0 0 0 38.4 19.2L304 384h64a24 24 0 0 0 0-48h-80a24 24 0 0 0-14.4 4.8L160 426v-66a24 24 0 0 0-24-24H96a32 32 0 0 1-32-32V80a32 32 0 0 1 32-32h352a32 32 0 0 1 32 32v152a24 24 0 0 0 48 0Zm0 48c8 72 40 104 112 112-72 8-104 40-112 112-8-72-40-104-112-112 72-8 104-40 112-112Z"/></svg>',
};

/**
 * The path must stay a single element with d as its first attribute, since faToSvgIcon matches
 * exactly that. This 576 by 512 drawing becomes the viewBox 0 -25.6 576 563.2.
 */
export const PAPER_PLANE_TOP_ICON: IconDefinition = {
  name: 'paper-plane-top',
  weight: 'solid',
  svg: '<svg viewBox="0 0 576 512"><path d="M66 33l484 204a21 21 0 0 1 0 38L66 479a40 40 0 0 1-54-49l60-142h216a32 32 0 0 0 0-64H72L12 82a40 40 0 0 1 54-49Z"/></svg>',
};

/**
 * Takes the bold clock, unlike faClock, which is also solid but filled.
 */
export const PREVIOUS_CHATS_ICON: IconDefinition = { name: 'clock-bold', weight: 'solid', svg: clock };

/** The same mark, filled and simplified for the small size on the floating button. */
export const smartDocumentAssistantIcon: SvgIcon = {
  name: 'smart-document-assistant',
  viewBox: '0 0 16 13',
  content:
    '<path d="M2 0h9a2 2 0 0 1 2 2v2.82A4.6 4.6 0 0 0 8 9.5H5.7L3.35 11.85a.53.53 0 0 1-.9-.38V9.5H2a2 2 0 0 1-2-2V2a2 2 0 0 1 2-2Zm10.6 6c.25 2.1 1.3 3.15 3.4 3.4-2.1.25-3.15 1.3-3.4 3.4-.25-2.1-1.3-3.15-3.4-3.4 2.1-.25 3.15-1.3 3.4-3.4Z"/>',
};
