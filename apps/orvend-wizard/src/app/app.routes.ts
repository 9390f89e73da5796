/*
 * Maps addresses to pages and loads the code of a page when it is first opened. Each page but
 * setup is guarded, so that an unfinished setup leads there first.
 */
import type { Routes } from '@angular/router';
import { onboardingRedirectGuard } from './onboarding-redirect.guard';

/**
 * Several routes share this import. The module is loaded once, so after the first of its pages the
 * others open without another load.
 */
const workflowPages = () => import('@orvend/workflow-feature');
const historyPages = () => import('@orvend/history-feature');

export const appRoutes: Routes = [
  {
    path: 'home',
    title: 'Home',
    canActivate: [onboardingRedirectGuard],
    loadComponent: async () => (await workflowPages()).HomePageComponent,
  },
  {
    path: 'workflows',
    title: 'Workflows',
    canActivate: [onboardingRedirectGuard],
    loadComponent: async () => (await workflowPages()).WorkflowsPageComponent,
  },
  {
    path: 'build',
    title: 'Build',
    canActivate: [onboardingRedirectGuard],
    loadComponent: async () => (await workflowPages()).BuildPageComponent,
  },
  {
    path: 'history',
    title: 'History',
    canActivate: [onboardingRedirectGuard],
    children: [
      { path: '', pathMatch: 'full', loadComponent: async () => (await historyPages()).HistoryPageComponent },
      { path: ':runId', loadComponent: async () => (await historyPages()).RunDetailComponent },
    ],
  },
  {
    path: 'settings',
    title: 'Settings',
    canActivate: [onboardingRedirectGuard],
    loadComponent: async () => (await import('@orvend/settings-feature')).SettingsPageComponent,
  },
  {
    path: 'onboarding',
    title: 'Setup',
    // Has no guard, because the guard of the other pages leads here; with it, the redirect could
    // go round in circles.
    loadComponent: async () => (await import('@orvend/onboarding-feature')).OnboardingWizardComponent,
  },
  { path: '', pathMatch: 'full', redirectTo: 'home' },
];
