import { bootstrapApplication } from '@angular/platform-browser';
import { PAGE_LOG_TAG } from '@orvend/core-data-access';
import { config } from 'zod';
import { AppComponent } from './app/app.component';
import { appConfig } from './app/app.config';

// The page may not compile code of its own, which the library would otherwise try.
config({ jitless: true });

// Lets the window respond between reading the code and starting the application.
await new Promise((resolve) => setTimeout(resolve));

bootstrapApplication(AppComponent, appConfig).then(
  () => {
    const line = {
      level: 'info' as const,
      message: `${PAGE_LOG_TAG}Bootstrapped`,
      data: { sincePageLoadMs: Math.round(performance.now()) },
    };
    window.orvendAPI?.invoke('log:line', line).catch(() => {
      // A missing line in the log harms nobody.
    });
  },
  // The error handler has it already, unless the failure came before there was one.
  (error: unknown) => console.error(error),
);
