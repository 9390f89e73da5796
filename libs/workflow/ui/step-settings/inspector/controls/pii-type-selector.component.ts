import { ChangeDetectionStrategy, Component, computed, input, output, signal } from '@angular/core';
import type { ApiParameter } from '@orvend/core-utils';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faChevronDown, faChevronRight } from '@orvend/shared-utils';
import { readCommaList, toggleInCommaList } from '../../parameter-values';
import { ParameterLabelComponent } from './parameter-label.component';

/** Kinds of personal information, in groups that fold. */
@Component({
  selector: 'orvend-pii-type-selector',
  templateUrl: './pii-type-selector.component.html',
  styleUrls: ['../../fields/type-groups.scss', './pii-type-selector.component.scss'],
  imports: [FaToSvgIconPipe, IconComponent, ParameterLabelComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PiiTypeSelectorComponent {
  readonly parameter = input.required<ApiParameter>();
  readonly value = input('');
  readonly valueChange = output<string>();

  protected readonly openIcon = faChevronDown;
  protected readonly foldedIcon = faChevronRight;
  private readonly folded = signal<ReadonlySet<string>>(new Set());

  protected readonly groups = computed(() => {
    const chosen = readCommaList(this.value());
    return (this.parameter().piiGroups ?? []).map(({ groupLabel, types, typeLabels }) => {
      const options = types.map((type, i) => ({
        type,
        label: typeLabels[i] ?? type,
        isChosen: chosen.includes(type),
      }));
      return {
        label: groupLabel,
        types,
        options,
        isFolded: this.folded().has(groupLabel),
        hasAll: options.every(({ isChosen }) => isChosen),
        hasSome: options.some(({ isChosen }) => isChosen),
      };
    });
  });

  protected fold(groupLabel: string): void {
    this.folded.update((folded) => {
      const others = [...folded].filter((label) => label !== groupLabel);
      return new Set(others.length < folded.size ? others : [...others, groupLabel]);
    });
  }

  protected toggle(type: string): void {
    this.valueChange.emit(toggleInCommaList(this.value(), type));
  }

  /** Unticks a group whose types were all chosen; otherwise adds its missing types at the end of the list. */
  protected toggleAll(types: readonly string[], hadAll: boolean): void {
    const others = readCommaList(this.value()).filter((type) => !hadAll || !types.includes(type));
    this.valueChange.emit([...new Set([...others, ...(hadAll ? [] : types)])].join(','));
  }
}
