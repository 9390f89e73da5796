/*
 * Takes a description and, if wanted, a source folder, and turns them into a new workflow. Both
 * live in the signals of `HomeDraft`, which this component reads and writes directly, so they
 * survive when it is destroyed. Choosing a folder shows its name at once and adds the number of
 * files when the scan answers. Building empties the draft and hands both values to
 * `BlankStartService`.
 */
import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { BridgeService, DialogService } from '@orvend/bridge-data-access';
import { folderName, isolatedName } from '@orvend/core-utils';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faFolder, smartDocumentAssistantIcon } from '@orvend/shared-utils';
import { HomeDraft } from './home-draft.service';
import { BlankStartService } from './workflows/blank-start.service';

/** A text box in which the person describes a workflow for the assistant to build. */
@Component({
  selector: 'orvend-home-prompt',
  templateUrl: './home-prompt.component.html',
  styleUrl: './home-prompt.component.scss',
  imports: [FaToSvgIconPipe, IconComponent, MatTooltip],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class HomePromptComponent {
  private readonly draft = inject(HomeDraft);
  private readonly blank = inject(BlankStartService);
  private readonly dialogs = inject(DialogService);
  private readonly bridge = inject(BridgeService);

  protected readonly prompt = this.draft.prompt;
  protected readonly folder = this.draft.folder;
  protected readonly canBuild = computed(() => this.prompt().trim() !== '');
  /**
   * Goes through three states: no folder, a folder not yet counted, and a counted one. A folder
   * `/in/Scans` reads "Scans" at first, then "Scans · 1 file" or "Scans · 0 files". If the scan
   * fails, it stays at the second.
   */
  protected readonly folderLabel = computed(() => {
    const { path, fileCount } = this.folder() ?? {};
    if (path === undefined) return 'Choose folder';
    if (fileCount === undefined) return folderName(path);
    return `${isolatedName(folderName(path))} · ${fileCount} ${fileCount === 1 ? 'file' : 'files'}`;
  });

  protected readonly icons = { assistant: smartDocumentAssistantIcon, folder: faFolder };

  protected onPromptEnter(event: Event): void {
    // While an input method composes a word, Enter belongs to it.
    if (event instanceof KeyboardEvent && (event.shiftKey || event.isComposing)) return;
    // Without this, Enter would also put a line break into the text box.
    event.preventDefault();
    this.onBuildWorkflow();
  }

  protected async onChooseFolder(): Promise<void> {
    // A picker that fails has picked nothing.
    const path = await this.dialogs.openFolder().catch(() => null);
    if (path === null) return;
    // This very object marks the request. Comparing it later, rather than the path, also tells
    // apart two choices of the same folder.
    const chosen = { path };
    this.folder.set(chosen);
    const scan = await this.bridge.invoke('folder:scan', path).catch(() => undefined);
    // By now another folder may be chosen.
    if (scan?.exists && this.folder() === chosen) this.folder.set({ path, fileCount: scan.supported });
  }

  protected onBuildWorkflow(): void {
    const prompt = this.prompt().trim();
    // Enter gets here without asking `canBuild`, so blank text has to be stopped here too.
    if (!prompt) return;
    const { path: sourceFolder } = this.folder() ?? {};
    // Emptied only after both values were read, and before the start navigates away. Back on Home,
    // the person finds a fresh box.
    this.prompt.set('');
    this.folder.set(undefined);
    // Without a chosen folder the key is left out, and `start` takes the default source folder
    // from the settings.
    this.blank.start({ prompt, ...(sourceFolder !== undefined && { sourceFolder }) });
  }
}
