import { bootstrapApplication } from '@angular/platform-browser';
import { provideZonelessChangeDetection } from '@angular/core';
import { AppComponent } from './app/app.component';

void bootstrapApplication(AppComponent, { providers: [provideZonelessChangeDetection()] });
