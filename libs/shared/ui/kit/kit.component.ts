/*
 * Feeds a page of shared UI pieces with sample texts that are fixed here, plus icons taken from
 * the tool catalogue. Everything is set once, when the module loads or the component is created,
 * and the template reads it from the class. Two handlers open dialogs through `ConfirmService` and
 * ignore what comes back, so no field changes after creation.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { MatMenu, MatMenuItem, MatMenuTrigger } from '@angular/material/menu';
import { MatOption, MatSelect } from '@angular/material/select';
import { MatTabLink, MatTabNav, MatTabNavPanel } from '@angular/material/tabs';
import { TOOL_CATALOG } from '@orvend/core-utils';
import * as icons from '@orvend/shared-utils';
import { FaToSvgIconPipe, getBlockIcon } from '@orvend/shared-utils';
import type { AppBannerView } from '../index';
import {
  AppBannerComponent,
  AssistantFabComponent,
  ConfirmService,
  EmptyStateComponent,
  FormRowComponent,
  IconComponent,
  SectionComponent,
  SelectPressOutsideDirective,
  SpinnerComponent,
  StatusBadgeComponent,
  StepIndicatorComponent,
  SwitchComponent,
} from '../index';
import { MarkdownViewComponent } from '../markdown';

/**
 * The samples differ in their parts as well as in tone: only the first has an icon on an action
 * and a second row, only the other two have a `body`. The numbers of the last must fit each other:
 * 12 of 30 are done, so 30 - 12 = 18 stands in both its text and its button.
 */
const BANNERS: readonly AppBannerView[] = [
  {
    tone: 'success',
    title: '30 documents processed · Saved to Processed',
    actions: [{ id: 'open', label: 'Open folder', icon: 'folder' }],
    dismissible: true,
    secondRow: {
      title: 'Run automatically?',
      actions: [
        { id: 'no', label: 'Not now' },
        { id: 'yes', label: 'Turn on', emphasis: 'primary' },
      ],
    },
  },
  {
    tone: 'error',
    title: 'Sign in to run this workflow.',
    body: 'Ostrel Orvend uses your Ostrel account to process documents. You were signed out, so nothing has run yet.',
    actions: [{ id: 'sign-in', label: 'Sign in', emphasis: 'primary' }],
    dismissible: true,
  },
  {
    tone: 'neutral',
    title: 'You stopped the run. 12 of 30 documents were processed.',
    body: "The other 18 weren't touched. Results so far are in Processed.",
    actions: [{ id: 'rest', label: 'Run the other 18', emphasis: 'primary' }],
    dismissible: true,
  },
];

/**
 * The backticks around `*.pdf` are escaped because they would end the template literal. In the
 * Markdown they make a code span, whose `*` begins no emphasis.
 */
const MARKDOWN = `### Two steps would do
1. **OCR** makes the scans searchable
2. [Merge PDFs](https://example.com/) with \`*.pdf\` only

| File | Pages |
| --- | --- |
| March | 12 |`;

/** Shows every component that pages are made of, for `e2e/sheets`. Not part of the application. */
@Component({
  selector: 'orvend-root',
  templateUrl: './kit.component.html',
  styleUrl: './kit.component.scss',
  imports: [
    AppBannerComponent,
    AssistantFabComponent,
    EmptyStateComponent,
    FaToSvgIconPipe,
    FormRowComponent,
    IconComponent,
    MarkdownViewComponent,
    MatMenu,
    MatMenuItem,
    MatMenuTrigger,
    MatOption,
    MatSelect,
    MatTabLink,
    MatTabNav,
    MatTabNavPanel,
    SectionComponent,
    SelectPressOutsideDirective,
    SpinnerComponent,
    StatusBadgeComponent,
    StepIndicatorComponent,
    SwitchComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class KitComponent {
  private readonly dialogs = inject(ConfirmService);

  /**
   * A template reads only members of its class, so the whole namespace is held here for icons to
   * be named there.
   */
  protected readonly icons = icons;
  protected readonly banners = BANNERS;
  protected readonly markdown = MARKDOWN;
  /**
   * One entry per tool, in the catalogue's order, so a tool added there appears here without a
   * change.
   */
  protected readonly stepIcons = TOOL_CATALOG.map(({ id, name, toolCategory }) => ({
    name,
    icon: getBlockIcon(id, toolCategory),
  }));
  protected readonly setupSteps = [
    { label: 'Welcome', icon: icons.faHandshakeOutline },
    { label: 'Sign in', icon: icons.faIdCardOutline },
    { label: 'Done', icon: icons.faCircleCheckOutline },
  ];

  protected onDelete(): void {
    // The result is dropped with `void`, so confirming deletes nothing.
    void this.dialogs.confirm({
      title: 'Delete workflow?',
      message: '"Incoming invoices" will be permanently deleted. This cannot be undone.',
      confirmLabel: 'Delete',
      destructive: true,
    });
  }

  protected onRename(): void {
    void this.dialogs.promptText({
      title: 'Rename workflow',
      initialValue: 'Incoming invoices',
      confirmLabel: 'Rename',
    });
  }
}
