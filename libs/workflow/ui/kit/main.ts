/*
 * Starts the kit's root component as a standalone application, with change detection that works
 * without zone.js.
 */
import { provideZonelessChangeDetection } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { BuilderKitComponent } from './builder-kit.component';

void bootstrapApplication(BuilderKitComponent, { providers: [provideZonelessChangeDetection()] });
