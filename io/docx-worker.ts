import { answerJob } from '../lib/worker-job';
import { docxToHtml } from './docx-to-html';

answerJob(async (bytes: ArrayBuffer, step) => ({ result: await docxToHtml(bytes, step) }));
