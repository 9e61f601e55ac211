// In a file of its own, because the bundler puts what a pattern finds before a file's other imports.
import.meta.glob(['../*/styles.css', '../core/*/styles.css'], { eager: true });
