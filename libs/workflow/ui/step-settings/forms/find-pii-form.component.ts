/*
 * Offers the kinds of personal information in groups that can be searched and folded, and stores
 * the chosen codes as one comma-separated text. The catalogue comes from the step's block and the
 * choice from the draft; `groups` joins both with the search and the folding for the template.
 * Ticking goes through `choose`, which writes the draft, and the signals then bring the boxes up
 * to date.
 */
import { ChangeDetectionStrategy, Component, computed, inject, linkedSignal } from '@angular/core';
import { IconComponent, SpokenDirective } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faChevronDown, faMagnifyingGlassOutline } from '@orvend/shared-utils';
import { SettingsFieldComponent } from '../fields/settings-field.component';
import { readCommaList } from '../parameter-values';
import { StepFormState } from '../step-form-state';

/**
 * Compared with the catalogue's group labels, so the spelling must be the same.
 */
const OPEN_BY_DEFAULT: readonly string[] = ['Contact Details', 'Financial'];

/** Which kinds of personal information the next step blacks out. */
@Component({
  selector: 'orvend-find-pii-form',
  templateUrl: './find-pii-form.component.html',
  styleUrls: ['./settings-form.scss', '../fields/type-groups.scss', './find-pii-form.component.scss'],
  imports: [FaToSvgIconPipe, IconComponent, SettingsFieldComponent, SpokenDirective],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FindPiiFormComponent {
  protected readonly state = inject(StepFormState);
  protected readonly searchIcon = faMagnifyingGlassOutline;
  protected readonly foldIcon = faChevronDown;

  protected readonly search = linkedSignal({ source: this.state.seed, computation: () => '' });
  /** Labels of the groups that the person has opened or closed, against their default. */
  private readonly flipped = linkedSignal<number, readonly string[]>({
    source: this.state.seed,
    // Empty again for each step, which brings back the default folding.
    computation: () => [],
  });

  /**
   * Empty while there is no block, or if it has no such parameter.
   */
  private readonly catalogue = computed(
    () => this.state.block()?.parameters.find(({ name }) => name === 'piiTypes')?.piiGroups ?? [],
  );
  private readonly chosen = computed(() => new Set(readCommaList(this.state.value('piiTypes'))));

  protected readonly groups = computed(() => {
    // An empty query is contained in every label, so without a search all options are shown.
    const query = this.search().trim().toLowerCase();
    const groups = this.catalogue().map(({ groupLabel: label, types, typeLabels }) => {
      const options = types.map((type, i) => ({
        type,
        label: typeLabels[i] ?? type,
        isChosen: this.chosen().has(type),
      }));
      const isFound = label.toLowerCase().includes(query);
      // A group is open if exactly one of two things holds: it is open by default, or it was
      // flipped. Flipping "Financial" closes it, and flipping "UK IDs" opens it. A search opens
      // what it finds without touching `flipped`, so the earlier folding returns afterwards.
      // `types` stays complete, for ticking hidden kinds too.
      return {
        label,
        types,
        shown: options.filter((option) => isFound || option.label.toLowerCase().includes(query)),
        // Counts the options that the search hides as well.
        chosenCount: options.filter(({ isChosen }) => isChosen).length,
        isOpen: query !== '' || OPEN_BY_DEFAULT.includes(label) !== this.flipped().includes(label),
      };
    });
    return groups.filter(({ shown }) => shown.length > 0);
  });

  protected fold(label: string): void {
    this.flipped.update((flipped) =>
      flipped.includes(label) ? flipped.filter((other) => other !== label) : [...flipped, label],
    );
  }

  /** Stores what is chosen in the catalogue's order, whatever was ticked first. */
  protected choose(types: readonly string[], isChosen: boolean): void {
    const all = this.catalogue().flatMap((group) => group.types);
    // Kinds named in the call take the new state, and the others keep theirs. With EMAIL stored,
    // choosing PHONE gives "EMAIL,PHONE". Stored codes that the catalogue lacks drop out here.
    const chosen = all.filter((type) => (types.includes(type) ? isChosen : this.chosen().has(type)));
    this.state.set('piiTypes', chosen.join(','));
  }
}
