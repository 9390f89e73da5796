import { NgComponentOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component } from '@angular/core';
import {
  MergeOrderReviewComponent,
  ReviewModalComponent,
  StepLibraryDialogComponent,
  StepSettingsDialogComponent,
  WorkflowCanvasComponent,
  WorkflowToolbarComponent,
} from '../index';
import { ORDER_SCENE, REVIEW_SCENE } from './review-scenes';
import { SCENES } from './scenes';
import { SETTINGS_SCENES } from './settings-scenes';

/** The builder's pieces in one of their states, which the address names. Not part of the application. */
@Component({
  selector: 'orvend-root',
  template: `
    <div class="rail"></div>
    <main>
      <ng-container *ngComponentOutlet="toolbar; inputs: scene.toolbar ?? {}" />
      <ng-container *ngComponentOutlet="canvas; inputs: scene.canvas ?? {}" />
    </main>
    @if (scene.isAssistantOpen) {
      <div class="assistant"></div>
    }
    @if (settingsScene) {
      <ng-container *ngComponentOutlet="settings; inputs: settingsScene" />
    }
    @if (place === '#review') {
      <ng-container *ngComponentOutlet="review; inputs: reviewScene" />
    } @else if (place === '#review-order') {
      <ng-container *ngComponentOutlet="order; inputs: orderScene" />
    }
    @if (scene.canvas?.toolPanelOpen) {
      <orvend-step-library-dialog />
    }
  `,
  styles: `
    :host {
      display: flex;
      height: 100%;
    }
    .rail {
      flex: none;
      width: var(--rail-width);
      background: var(--color-sunken);
    }
    main {
      display: flex;
      flex: 1;
      flex-direction: column;
      min-width: 0;
      container: page / inline-size;
    }
    .assistant {
      flex: none;
      width: 344px;
      border-left: 1px solid var(--color-border);
    }
  `,
  imports: [NgComponentOutlet, StepLibraryDialogComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class BuilderKitComponent {
  /**
   * The outlets in the template take a class as a value, so each piece needs a field here.
   */
  protected readonly toolbar = WorkflowToolbarComponent;
  protected readonly canvas = WorkflowCanvasComponent;
  protected readonly settings = StepSettingsDialogComponent;
  protected readonly review = ReviewModalComponent;
  protected readonly reviewScene = REVIEW_SCENE;
  protected readonly order = MergeOrderReviewComponent;
  protected readonly orderScene = ORDER_SCENE;
  protected readonly place = location.hash;
  /**
   * Drops the ten characters of the prefix, so "#settings-abc" looks up "abc". Without a match no
   * dialog is drawn.
   */
  protected readonly settingsScene = SETTINGS_SCENES[location.hash.slice('#settings-'.length)];
  /**
   * Must stay below `settingsScene`, which it reads while the fields are set up. A settings dialog
   * stands before the "ready" scene; an unknown or missing name falls back to "running".
   */
  protected readonly scene = SCENES[this.settingsScene ? 'ready' : location.hash.slice(1)] ?? SCENES['running'] ?? {};
}
