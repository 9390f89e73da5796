/*
 * Starts the kit page by itself, with change detection that needs no Zone.js.
 */
import { provideZonelessChangeDetection } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { KitComponent } from './kit.component';

void bootstrapApplication(KitComponent, { providers: [provideZonelessChangeDetection()] });
