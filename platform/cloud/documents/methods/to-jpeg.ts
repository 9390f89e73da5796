/*
 * Defines the method by calling pagePictures with 'jpeg', and nothing more.
 */
import { pagePictures } from './page-pictures';

export const method = pagePictures('jpeg');
