// qorvel-html2pdf OUT.pdf: prints the HTML page that comes by its input. Nothing of the page's own runs, and it loads only what
// its content policy allows. What fails is told in the last line of the error output.

#include "paper.h"
#include "pdftext.h"

#include <gtk/gtkunixprint.h>
#include <webkit2/webkit2.h>

#include <cstdio>
#include <string>

namespace {

constexpr double margin[2] = {54, 50};                 // points: at the sides; above and below
constexpr double pixelsOfPoint = 1.25;                 // of the printer's
constexpr int longestLoad = 20;                        // seconds: then the page is printed without the pictures that are missing

struct Job {
    std::string file;
    GtkPageSetup* paper = nullptr;
    std::string printer;
    GMainLoop* loop = g_main_loop_new(nullptr, false);
    int status = 0;
};

void end(Job* job, const char* problem) {
    if (problem) {
        std::fprintf(stderr, "%s\n", problem);
        job->status = 1;
    }
    g_main_loop_quit(job->loop);
}

std::string input() {
    std::string all;
    char part[1 << 16];
    while (const size_t count = std::fread(part, 1, sizeof part, stdin)) all.append(part, count);
    return all;
}

// The size of the user's country.
GtkPageSetup* usualPaper() {
    GtkPageSetup* paper = gtk_page_setup_new();
    GtkPaperSize* size = gtk_paper_size_new(gtk_paper_size_get_default());
    gtk_page_setup_set_paper_size(paper, size);
    gtk_paper_size_free(size);
    gtk_page_setup_set_left_margin(paper, margin[0], GTK_UNIT_POINTS);
    gtk_page_setup_set_right_margin(paper, margin[0], GTK_UNIT_POINTS);
    gtk_page_setup_set_top_margin(paper, margin[1], GTK_UNIT_POINTS);
    gtk_page_setup_set_bottom_margin(paper, margin[1], GTK_UNIT_POINTS);
    return paper;
}

// The one that writes files has another name in each language.
std::string filePrinter() {
    std::string name;
    gtk_enumerate_printers(
        [](GtkPrinter* printer, gpointer found) -> gboolean {
            if (!gtk_printer_is_virtual(printer) || !gtk_printer_accepts_pdf(printer)) return false;
            *static_cast<std::string*>(found) = gtk_printer_get_name(printer);
            return true;
        },
        &name, nullptr, true);
    return name;
}

void print(Job* job, WebKitWebView* view) {
    GtkPrintSettings* settings = gtk_print_settings_new();
    gchar* address = g_filename_to_uri(job->file.c_str(), nullptr, nullptr);
    gtk_print_settings_set_printer(settings, job->printer.c_str());
    gtk_print_settings_set(settings, GTK_PRINT_SETTINGS_OUTPUT_URI, address);
    gtk_print_settings_set(settings, GTK_PRINT_SETTINGS_OUTPUT_FILE_FORMAT, "pdf");
    g_free(address);
    WebKitPrintOperation* operation = webkit_print_operation_new(view);
    webkit_print_operation_set_print_settings(operation, settings);
    webkit_print_operation_set_page_setup(operation, job->paper);
    g_signal_connect(operation, "failed",
                     G_CALLBACK(+[](WebKitPrintOperation*, GError* error, Job* job) { end(job, error->message); }), job);
    g_signal_connect(operation, "finished", G_CALLBACK(+[](WebKitPrintOperation*, Job* job) { end(job, nullptr); }), job);
    webkit_print_operation_print(operation);
}

void fitAndPrint(Job* job, WebKitWebView* view) {
    const double room = gtk_page_setup_get_page_width(job->paper, GTK_UNIT_POINTS) * pixelsOfPoint;
    const double height = gtk_page_setup_get_page_height(job->paper, GTK_UNIT_POINTS) * pixelsOfPoint;
    const std::string script =
        "const room = " + std::to_string(int(room)) + ", pageHeight = " + std::to_string(int(height)) + ";" + fitting;
    webkit_web_view_evaluate_javascript(view, script.c_str(), -1, "fitting", nullptr, nullptr,
        [](GObject* view, GAsyncResult* result, gpointer job) {
            GError* error = nullptr;
            if (JSCValue* value = webkit_web_view_evaluate_javascript_finish(WEBKIT_WEB_VIEW(view), result, &error))
                g_object_unref(value);
            if (error) return end(static_cast<Job*>(job), error->message);
            print(static_cast<Job*>(job), WEBKIT_WEB_VIEW(view));
        },
        job);
}

WebKitWebView* makeView() {
    WebKitWebContext* context = webkit_web_context_new_ephemeral();
    webkit_web_context_set_sandbox_enabled(context, true);
    // The page's own scripts stay off; ours runs.
    WebKitSettings* settings = webkit_settings_new_with_settings("enable-javascript-markup", false, "print-backgrounds", true,
        "hardware-acceleration-policy", WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER, nullptr);
    return WEBKIT_WEB_VIEW(
        g_object_ref_sink(g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", context, "settings", settings, nullptr)));
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fputs("qorvel-html2pdf OUT.pdf < PAGE.html\n", stderr);
        return 2;
    }
    if (!gtk_init_check(nullptr, nullptr)) {
        std::fputs("There is no display to draw on.\n", stderr);
        return 5;
    }
    g_object_set(gtk_settings_get_default(), "gtk-xft-hinting", 0, nullptr);   // else letters stand at whole pixels, unevenly
    gchar* file = g_canonicalize_filename(argv[1], nullptr);
    Job job{.file = file, .paper = usualPaper(), .printer = filePrinter()};
    g_free(file);
    if (job.printer.empty()) {
        std::fputs("There is no printer that writes PDF files.\n", stderr);
        return 1;
    }

    WebKitWebView* view = makeView();
    g_signal_connect(view, "load-changed", G_CALLBACK(+[](WebKitWebView* view, WebKitLoadEvent event, Job* job) {
                         if (event == WEBKIT_LOAD_FINISHED) fitAndPrint(job, view);
                     }), &job);
    g_signal_connect(view, "web-process-terminated", G_CALLBACK(+[](WebKitWebView*, WebKitWebProcessTerminationReason, Job* job) {
                         end(job, "The page could not be drawn: its process has ended.");
                     }), &job);
    g_timeout_add_seconds(longestLoad, [](gpointer view) -> gboolean {
        if (webkit_web_view_is_loading(WEBKIT_WEB_VIEW(view))) webkit_web_view_stop_loading(WEBKIT_WEB_VIEW(view));
        return false;
    }, view);

    const std::string html = input();
    GBytes* page = g_bytes_new(html.data(), html.size());
    webkit_web_view_load_bytes(view, page, "text/html", "UTF-8", nullptr);     // no base address: then no file can be named
    g_main_loop_run(job.loop);
    if (job.status == 0 && !nameCharactersOf(html, job.file)) end(&job, "The PDF file could not be written.");
    return job.status;
}
