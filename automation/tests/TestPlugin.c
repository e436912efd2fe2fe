// A plug-in of others, which tells the application around it what it hears.

#include "Api.h"

#include <stdio.h>
#include <stdlib.h>

void Initialize (void);
void Turn (int value);
void MetamorphFor (void);
void MetamorphInv (void);
void Shutdown (void);

void Initialize (void)
{
    SetParam ("_plugin_window", IsUIReady() ? 1 : 0);
}

void Turn (int value)
{
    SetParam ("_plugin_turned", value);
}

void MetamorphFor (void) {}

void MetamorphInv (void) {}

// Nobody can be told any more.
void Shutdown (void)
{
    char path[500];
    snprintf (path, sizeof (path), "%s/plugin-ended", getenv ("TMPDIR"));
    FILE* file = fopen (path, "w");
    if (file != NULL)
        fclose (file);
}
